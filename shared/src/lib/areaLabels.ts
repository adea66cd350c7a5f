import { isRecord } from '@shared/utils/isRecord'
import { AREA_LABEL_CACHE_KEY } from './areas'

export type LabelStorage = Pick<Storage, 'getItem' | 'setItem'>

/** Null where the page has no storage of its own. */
export function windowStorage(): LabelStorage | null {
  try {
    return window.localStorage
  } catch {
    return null
  }
}

/** The names under which areas were found before, by id. */
export function readAreaLabels(storage: LabelStorage | null = windowStorage()): Record<string, unknown> {
  try {
    const labels: unknown = JSON.parse(storage?.getItem(AREA_LABEL_CACHE_KEY) ?? '')
    return isRecord(labels) ? labels : {}
  } catch {
    return {}
  }
}

export function rememberAreaLabel(
  id: string,
  label: string,
  storage: LabelStorage | null = windowStorage(),
): void {
  try {
    storage?.setItem(AREA_LABEL_CACHE_KEY, JSON.stringify({ ...readAreaLabels(storage), [id]: label }))
  } catch {
    // The name is asked for again next time.
  }
}
