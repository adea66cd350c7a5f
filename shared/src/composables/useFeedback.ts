import { readonly, ref, shallowRef } from 'vue'

interface FeedbackRequest {
  /** The place that opened the dialog, unless it was the feedback button. */
  source?: string
  /** Sent with the message, for example the page and its error. */
  context?: Readonly<Record<string, unknown>>
}

const isOpen = ref(false)
const requestedSource = ref<string | null>(null)
const requestedContext = shallowRef<Readonly<Record<string, unknown>> | null>(null)

function open(request: FeedbackRequest = {}): void {
  requestedSource.value = request.source ?? null
  requestedContext.value = request.context ?? null
  isOpen.value = true
}

function close(): void {
  isOpen.value = false
  requestedSource.value = null
  requestedContext.value = null
}

/** Opens the feedback dialog from any page. */
export function useFeedback() {
  return {
    isOpen: readonly(isOpen),
    requestedSource: readonly(requestedSource),
    requestedContext: readonly(requestedContext),
    open,
    close,
  }
}
