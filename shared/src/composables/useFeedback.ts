import { readonly, ref, shallowRef } from 'vue'

export interface FeedbackRequest {
  /** Where the feedback comes from, when it is not the widget's own button. */
  source?: string
  /** What the team should know about the moment, for example the page and its error. */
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

/** The window's one feedback dialog: any page can open it with a source and context of its own. */
export function useFeedback() {
  return {
    isOpen: readonly(isOpen),
    requestedSource: readonly(requestedSource),
    requestedContext: readonly(requestedContext),
    open,
    close,
  }
}
