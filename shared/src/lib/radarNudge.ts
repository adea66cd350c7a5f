import { api } from '@shared/api'
import { isRecord } from '@shared/utils/isRecord'
import { oneLine } from '@shared/utils/oneLine'

/** When to offer that a run's query is repeated every day. What this computer's users were shown is stored here. */
export const RADAR_NUDGE_STORAGE_KEY = 'yvo-radar-nudge'

const PAUSE_MS = 3 * 24 * 60 * 60 * 1000
const MAX_DISMISSED = 20

type NudgeStorage = Pick<Storage, 'getItem' | 'setItem'>

interface EndedRun {
  state: string | undefined
  /** How many applications it sent. */
  applied: number
  query: string
  now?: number
  storage?: NudgeStorage | null
}

/** Queries are the same when their normalized forms are equal. */
export const normalizeQuery = (query: string): string => oneLine(query).toLowerCase()

const windowStorage = (): NudgeStorage | null => {
  try {
    return window.localStorage
  } catch {
    return null
  }
}

/** Returns an empty record for a damaged one, and null when the storage can't be read. */
function readRecord(storage: NudgeStorage | null): Record<string, unknown> | null {
  let stored: string | null
  try {
    if (!storage) return null
    stored = storage.getItem(RADAR_NUDGE_STORAGE_KEY)
  } catch {
    return null
  }
  try {
    const record: unknown = JSON.parse(stored ?? '')
    return isRecord(record) ? record : {}
  } catch {
    return {}
  }
}

function changeRecord(
  storage: NudgeStorage | null,
  change: (record: Record<string, unknown>) => Record<string, unknown>,
): void {
  const record = readRecord(storage)
  if (!record) return
  try {
    storage?.setItem(RADAR_NUDGE_STORAGE_KEY, JSON.stringify({ ...record, ...change(record) }))
  } catch {
    // The offer may then come again sooner.
  }
}

const dismissedQueries = ({ dismissedQueries: queries }: Record<string, unknown>): string[] =>
  Array.isArray(queries) ? queries.map((query) => normalizeQuery(String(query))) : []

const endedWell = ({ state, applied, query }: EndedRun) =>
  state === 'done' && applied > 0 && normalizeQuery(query) !== ''

export function shouldShowRadarNudge(run: EndedRun & { existingRadarQueries: readonly string[] }): boolean {
  const { now = Date.now(), storage = windowStorage() } = run
  const query = normalizeQuery(run.query)
  if (!endedWell(run) || run.existingRadarQueries.some((each) => normalizeQuery(each) === query)) return false
  const record = readRecord(storage)
  if (!record || dismissedQueries(record).includes(query)) return false
  const { lastShownAt } = record
  return now - (typeof lastShownAt === 'number' ? lastShownAt : 0) >= PAUSE_MS
}

/** Asks the server only when the offer is possible at all. Any failure means no offer. */
export async function evaluateRadarNudge(run: EndedRun): Promise<boolean> {
  if (!endedWell(run)) return false
  try {
    const { radars } = await api.getRadars()
    return shouldShowRadarNudge({ ...run, existingRadarQueries: (radars ?? []).map(({ query }) => query) })
  } catch {
    return false
  }
}

export function markRadarNudgeShown(now = Date.now(), storage = windowStorage()): void {
  changeRecord(storage, () => ({ lastShownAt: now }))
}

export function dismissRadarNudgeQuery(query: string, storage = windowStorage()): void {
  const dismissed = normalizeQuery(query)
  if (!dismissed) return
  changeRecord(storage, (record) => ({
    dismissedQueries: [...dismissedQueries(record).filter((each) => each !== dismissed), dismissed].slice(
      -MAX_DISMISSED,
    ),
  }))
}
