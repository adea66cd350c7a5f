import { getCurrentScope, type MaybeRefOrGetter, onScopeDispose, toValue } from 'vue'

/**
 * Lets only the latest request change the page. To load what a page shows, use `useLoad`, which does this already.
 *
 *   const latest = useLatest(sessionEpoch)
 *   async function load() {
 *     const isCurrent = latest.begin()
 *     const answer = await api.getDashboard()
 *     if (isCurrent()) dashboard.value = answer
 *   }
 *
 * The check also returns false once the component is gone, even for a later request, and after a change of one of the
 * `epochs`: counters such as `sessionEpoch`.
 */
export function useLatest(...epochs: MaybeRefOrGetter<number>[]) {
  let generation = 0
  let ended = false

  /** Call it before a request. Returns a check that stays true until the next request or `cancel`. */
  function begin(): () => boolean {
    generation++
    return capture()
  }

  /** Returns the same check without starting a new request. */
  function capture(): () => boolean {
    const own = generation
    const seen = epochs.map((epoch) => toValue(epoch))
    return () => !ended && own === generation && epochs.every((epoch, i) => toValue(epoch) === seen[i])
  }

  /** Makes the checks of all requests under way return false. */
  function cancel(): void {
    generation++
  }

  if (getCurrentScope()) onScopeDispose(() => (ended = true))
  return { begin, capture, cancel }
}
