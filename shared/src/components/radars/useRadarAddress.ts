import { useRoute, useRouter } from 'vue-router'
import type { RadarStart } from './useRadarForm'

interface Asked {
  /** What a new radar begins with; null when the address asks for none. */
  start: RadarStart | null
  /** The id of the radar to open. */
  edit: string | undefined
}

/**
 * Reads what the page that led here asks for: `query`, `mode` and `schedule=0` for a new radar, or `edit`. The keys are
 * then removed from the address, so that going back doesn't repeat them.
 */
export function useRadarAddress(): Asked {
  const route = useRoute()
  const router = useRouter()
  const { query, mode, schedule, edit, ...rest } = route.query
  const text = typeof query === 'string' ? query.trim() : ''
  const isMode = mode === 'apply' || mode === 'notify'

  const start: RadarStart = {}
  if (text) start.query = text
  if (isMode) start.mode = mode
  const asksForNew = Boolean(text) || isMode
  if (asksForNew && schedule === '0') start.scheduleEnabled = false

  const left = asksForNew ? rest : { ...rest, query, mode, schedule }
  if (asksForNew || edit) void router.replace({ path: route.path, query: left })
  return { start: asksForNew ? start : null, edit: typeof edit === 'string' ? edit : undefined }
}
