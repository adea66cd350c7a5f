import { getCurrentScope, type MaybeRefOrGetter, onScopeDispose, toValue } from 'vue'

/**
 * "The latest request wins": whoever waits for an answer that a newer request, a reset or the end of the
 * component can overtake, asks before using it.
 *
 *   const latest = useLatest(sessionEpoch)
 *   async function load() {
 *     const isCurrent = latest.begin()
 *     const answer = await api.getDashboard()
 *     if (isCurrent()) dashboard.value = answer
 *   }
 *
 * `epochs` are counters kept elsewhere, such as the session's: a change of any of them overtakes as well.
 */
export function useLatest(...epochs: MaybeRefOrGetter<number>[]) {
  let generation = 0

  /** Starts a request that overtakes the earlier ones, and answers the question whether it still counts. */
  function begin(): () => boolean {
    generation++
    return capture()
  }

  /** The same question for work that goes along with the latest request instead of replacing it. */
  function capture(): () => boolean {
    const own = generation
    const seen = epochs.map((epoch) => toValue(epoch))
    return () => own === generation && epochs.every((epoch, i) => toValue(epoch) === seen[i])
  }

  /** Overtakes everything that is under way. */
  function cancel(): void {
    generation++
  }

  if (getCurrentScope()) onScopeDispose(cancel)
  return { begin, capture, cancel }
}
