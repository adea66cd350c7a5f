import { reactive } from 'vue'
import { onUserGone } from '@shared/lib/keptDrafts'
import { warnBeforeDraftLoss } from '@shared/lib/unloadWarning'

interface FeedbackDraft {
  message: string
  /** A data URL. */
  screenshot: string | null
  /** The place in the application that the message is about, and details such as an error's text. */
  source: string | null
  context: Record<string, unknown> | null
}

interface FeedbackDelivery {
  status: 'idle' | 'submitting' | 'success' | 'error'
  /** Already in the interface language. */
  errorText: string
  /** A retry with the same body uses the same id, so that the server stores the message once. */
  requestId: string | null
  /** The body that `requestId` belongs to, as JSON. */
  requestSnapshot: string | null
}

const emptyDraft = (): FeedbackDraft => ({ message: '', screenshot: null, source: null, context: null })
const noDelivery = (): FeedbackDelivery => ({
  status: 'idle',
  errorText: '',
  requestId: null,
  requestSnapshot: null,
})

/** The unsent message to the team. It is kept when the dialog closes and when the session expires. */
export const feedbackDraft = reactive(emptyDraft())
export const feedbackDelivery = reactive(noDelivery())

export function clearFeedbackDraft(): void {
  Object.assign(feedbackDraft, emptyDraft())
  Object.assign(feedbackDelivery, noDelivery())
}

onUserGone(clearFeedbackDraft)
warnBeforeDraftLoss(() => feedbackDraft.message.trim() !== '')
