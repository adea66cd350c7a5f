import { reactive, ref } from 'vue'
import { evaluateRadarNudge } from '@shared/lib/radarNudge'

/** Offers to repeat a query every day after a run with it has ended well. `lastQuery` is that of the latest run. */
export function useRadarNudge(lastQuery: () => string) {
  /** The query of the offer; empty without one. */
  const query = ref('')

  async function consider(state: string, applied: number): Promise<void> {
    query.value = ''
    const ended = lastQuery()
    const offers = await evaluateRadarNudge({ state, applied, query: ended })
    if (offers && lastQuery() === ended) query.value = ended
  }

  return reactive({ query, consider, close: () => (query.value = '') })
}
