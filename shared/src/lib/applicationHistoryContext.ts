import type { RouteLocationRaw } from 'vue-router'
import type { HistorySlice } from '@shared/api'

/** The link from a counter to the applications that it has counted. `context` comes with the counter. */
export function applicationHistoryLink(
  context: HistorySlice | null | undefined,
  period?: HistorySlice['period'],
  status = 'applied',
): RouteLocationRaw {
  return { path: '/applications', query: { status, ...context, ...(period && { period }) } }
}
