import { onBeforeUnmount, type Ref } from 'vue'
import { newOperationId } from '@shared/api'
import { onServerStateEvent, sessionEpoch } from '@shared/lib/serverStateBus'

/** What pages showed when the user left them, by entry of the window's history; the latest last. */
const views = new Map<string, Map<string, unknown>>()
const MAX_VIEWS = 100
onServerStateEvent((event) => {
  if (event === 'session-reset') views.clear()
})

/** The state of a history entry: the router's position, and the id of what the page showed. */
interface EntryState {
  position?: number
  viewId?: string
}

/**
 * Keeps the values of refs for "Back", which then finds the page as the user left it; any other way to the page begins
 * with the given values. Returns the refs. `name` tells apart the composables of a page.
 *
 *   const { query, days } = useKeptView('market', { query: ref(''), days: ref(90) })
 */
export function useKeptView<T extends Record<string, Ref>>(name: string, refs: T): T {
  const state = window.history.state as EntryState | null
  // A router without an address, as in tests, has no way back.
  if (state?.position === undefined) return refs
  const { viewId = newOperationId() } = state
  if (!state.viewId) window.history.replaceState({ ...state, viewId }, '')

  const id = `${viewId} ${name}`
  for (const [key, value] of views.get(id) ?? []) if (refs[key]) refs[key].value = value
  const epoch = sessionEpoch.value
  onBeforeUnmount(() => {
    if (epoch !== sessionEpoch.value) return
    views.delete(id)
    views.set(id, new Map(Object.entries(refs).map(([key, { value }]) => [key, value as unknown])))
    const [oldest] = views.keys()
    if (views.size > MAX_VIEWS && oldest) views.delete(oldest)
  })
  return refs
}
