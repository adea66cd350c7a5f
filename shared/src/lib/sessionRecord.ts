import { isRecord } from '@shared/utils/isRecord'
import { quietly } from '@shared/utils/quietly'

/** A record in session storage: it survives a reload of the window, and ends with the application. */
export function sessionRecord<T extends object>(key: string) {
  return {
    read(): Partial<T> {
      const kept = quietly(() => JSON.parse(sessionStorage.getItem(key) ?? '') as unknown)
      return isRecord(kept) ? (kept as Partial<T>) : {}
    },
    write: (record: T) => quietly(() => sessionStorage.setItem(key, JSON.stringify(record))),
    clear: () => quietly(() => sessionStorage.removeItem(key)),
  }
}
