import { reactive, watch } from 'vue'
import { sessionEpoch } from '@shared/lib/serverStateBus'

interface FeedbackDraft {
  /** As typed. */
  message: string
  /** A data URL. */
  screenshot: string | null
  /** Where the dialog was opened when the draft was begun, and what was to be known there. */
  source: string | null
  context: Record<string, unknown> | null
}

interface FeedbackDelivery {
  status: 'idle' | 'submitting' | 'success' | 'error'
  /** Already in the interface language. */
  errorText: string
  /** Stays the same while the same body is sent again, so that the server counts it once. */
  requestId: string | null
  /** The body that `requestId` was made for. */
  requestSnapshot: string | null
}

const emptyDraft = (): FeedbackDraft => ({ message: '', screenshot: null, source: null, context: null })
const noDelivery = (): FeedbackDelivery => ({
  status: 'idle',
  errorText: '',
  requestId: null,
  requestSnapshot: null,
})

/** The window's one message to the team. It outlives the dialog; a reload of the page forgets it. */
export const feedbackDraft = reactive(emptyDraft())
export const feedbackDelivery = reactive(noDelivery())

export function clearFeedbackDraft(): void {
  Object.assign(feedbackDraft, emptyDraft())
  Object.assign(feedbackDelivery, noDelivery())
}

// The next user must not find it, whether or not a dialog is there to clear it.
watch(sessionEpoch, clearFeedbackDraft, { flush: 'sync' })
