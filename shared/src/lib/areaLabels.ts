import { isRecord } from '@shared/utils/isRecord'
import { quietly } from '@shared/utils/quietly'
import { AREA_LABEL_CACHE_KEY } from './areas'

export type LabelStorage = Pick<Storage, 'getItem' | 'setItem'>

/** Null when the browser denies access to the storage. */
export const windowStorage = (): LabelStorage | null => quietly(() => window.localStorage) ?? null

/** Names of areas that were found in earlier searches, by id. */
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
  // If the storage is full, the name is requested again next time.
  quietly(() => storage?.setItem(AREA_LABEL_CACHE_KEY, JSON.stringify(labels)))
}
