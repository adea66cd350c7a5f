import { type ShallowRef, shallowRef } from 'vue'

/** A server read that the whole window shares. */
export interface ServerQuery<T> {
  readonly name: string
  /** The last accepted answer. Shared by all: copy it before editing. */
  readonly data: Readonly<ShallowRef<T | null>>
  /** The cached answer while it is fresh, else a new one. */
  ensure(): Promise<T>
  /** A new answer; joins a read that is already under way. */
  refresh(): Promise<T>
  /** Marks the answer stale; `data` keeps showing it. */
  invalidate(): void
  /** Forgets the answer, and whatever a read under way will bring. */
  clear(): void
}

const queries: ServerQuery<unknown>[] = []

export function createServerQuery<T>(
  name: string,
  fetcher: () => Promise<T>,
  staleMs: number,
): ServerQuery<T> {
  const data: ShallowRef<T | null> = shallowRef(null)
  let fetchedAt: number | undefined
  let inFlight: Promise<T> | undefined
  let invalidatedInFlight = false
  let generation = 0

  function refresh(): Promise<T> {
    if (inFlight) return inFlight
    const flight = load(generation).finally(() => {
      if (inFlight === flight) inFlight = undefined
    })
    inFlight = flight
    return flight
  }

  async function load(own: number): Promise<T> {
    invalidatedInFlight = false
    const value = await fetcher()
    if (own === generation) {
      data.value = value
      fetchedAt = invalidatedInFlight ? undefined : Date.now()
    }
    return value
  }

  const query: ServerQuery<T> = {
    name,
    data,
    ensure() {
      const fresh = fetchedAt !== undefined && Date.now() - fetchedAt < staleMs
      return fresh && data.value !== null ? Promise.resolve(data.value) : refresh()
    },
    refresh,
    invalidate() {
      fetchedAt = undefined
      invalidatedInFlight = true
    },
    clear() {
      generation++
      data.value = null
      fetchedAt = undefined
      inFlight = undefined
    },
  }
  queries.push(query)
  return query
}

/** Synchronous: when it returns, no query gives data of the previous user or account. */
export function resetServerQueries(): void {
  for (const query of queries) query.clear()
}
