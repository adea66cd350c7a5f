import { isRecord } from '@shared/utils/isRecord'
import { quietly } from '@shared/utils/quietly'
import { AREA_LABEL_CACHE_KEY } from './areas'

export type LabelStorage = Pick<Storage, 'getItem' | 'setItem'>

/** Null where the page has no storage of its own. */
export const windowStorage = (): LabelStorage | null => quietly(() => window.localStorage) ?? null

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
  const labels = { ...readAreaLabels(storage), [id]: label }
  // A name that isn't kept is asked for again next time.
  quietly(() => storage?.setItem(AREA_LABEL_CACHE_KEY, JSON.stringify(labels)))
}
