/** Numbers that depend on the seed alone, each at least 0 and below 1 (the mulberry32 generator). */
function createRandom(seed: number): () => number {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4_294_967_296
  }
}

/** Chances and choices for sample data. The same seed gives the same data after every start. */
export function createDice(seed: number) {
  const random = createRandom(seed)
  const below = (count: number) => Math.floor(random() * count)
  const pick = <T>(list: readonly T[]): T => list[below(list.length)] as T
  return {
    chance: (share: number) => random() < share,
    below,
    pick,
    /** The first entries are picked more often. */
    early: <T>(list: readonly T[]): T => list[Math.floor(random() ** 2 * list.length)] as T,
    /** `count` different entries, in the order of the list. */
    some<T>(list: readonly T[], count: number): T[] {
      const chosen = new Set<T>()
      for (let tries = 0; chosen.size < Math.min(count, list.length) && tries < 60; tries++)
        chosen.add(list[Math.floor(random() ** 1.5 * list.length)] as T)
      return list.filter((entry) => chosen.has(entry))
    },
  }
}
export type Dice = ReturnType<typeof createDice>
