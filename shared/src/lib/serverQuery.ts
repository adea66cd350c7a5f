import { type ShallowRef, shallowRef } from 'vue'

/** A cached request that the whole window shares. */
export interface ServerQuery<T> {
  readonly name: string
  /** The latest answer. It is shared: copy it before you change it. */
  readonly data: Readonly<ShallowRef<T | null>>
  /** Returns the cached answer while it is fresh, else requests a new one. */
  ensure(): Promise<T>
  /** Requests a new answer, or waits for a request that is under way and not out of date. */
  refresh(): Promise<T>
  /** Marks the answer as out of date; `data` keeps it. */
  invalidate(): void
  /** Removes the answer and ignores a request under way. */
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
    if (inFlight && !invalidatedInFlight) return inFlight
    // A request from before a change must not bring the old state back.
    if (inFlight) generation++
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

/** Clears all queries at once, so that none returns data of the previous user or account. */
export function resetServerQueries(): void {
  for (const query of queries) query.clear()
}
