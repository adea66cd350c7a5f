export interface WordChangePart {
  /** In both texts, only in the old one, or only in the new one. */
  kind: 'equal' | 'removed' | 'added'
  text: string
}

interface WordChanges {
  /** In reading order; neighbours differ in kind. */
  parts: WordChangePart[]
  /** The texts were too long to compare word by word: all between their common start and end is one change. */
  grouped: boolean
}

/** Limits the table for the comparison, which has (old tokens + 1) × (new tokens + 1) cells, to 4 MB. */
const MAX_CELLS = 1e6

/** Splits a text into words, white space and runs of other characters. Nothing is lost. */
const tokensOf = (text: string): string[] => text.match(/\s+|[\p{L}\p{N}_]+|[^\s\p{L}\p{N}_]+/gu) ?? []

/** Compares two texts word by word. A replaced word is a removal followed by an addition. */
export function wordChanges(before: string, after: string): WordChanges {
  const old = tokensOf(before)
  const next = tokensOf(after)
  const grouped = (old.length + 1) * (next.length + 1) > MAX_CELLS
  return { parts: joined(grouped ? endsCompared(old, next) : tokensCompared(old, next)), grouped }
}

function joined(steps: Iterable<WordChangePart>): WordChangePart[] {
  const parts: WordChangePart[] = []
  for (const { kind, text } of steps) {
    const last = parts.at(-1)
    if (last?.kind === kind) last.text += text
    else if (text) parts.push({ kind, text })
  }
  return parts
}

function endsCompared(old: string[], next: string[]): WordChangePart[] {
  const shorter = Math.min(old.length, next.length)
  let start = 0
  while (start < shorter && old[start] === next[start]) start++
  let end = 0
  while (end < shorter - start && old.at(-1 - end) === next.at(-1 - end)) end++
  const text = (tokens: string[], from: number, to: number) => tokens.slice(from, to).join('')
  return [
    { kind: 'equal', text: text(old, 0, start) },
    { kind: 'removed', text: text(old, start, old.length - end) },
    { kind: 'added', text: text(next, start, next.length - end) },
    { kind: 'equal', text: text(old, old.length - end, old.length) },
  ]
}

function* tokensCompared(old: string[], next: string[]): Generator<WordChangePart> {
  const width = next.length + 1
  // Cell [i, j] is the length of the longest common subsequence of old[i…] and next[j…].
  const common = new Uint32Array((old.length + 1) * width)
  const commonFrom = (i: number, j: number) => common[i * width + j] ?? 0
  for (let i = old.length - 1; i >= 0; i--)
    for (let j = next.length - 1; j >= 0; j--)
      common[i * width + j] =
        old[i] === next[j]
          ? commonFrom(i + 1, j + 1) + 1
          : Math.max(commonFrom(i + 1, j), commonFrom(i, j + 1))

  let i = 0
  let j = 0
  for (;;) {
    const gone = old[i]
    const come = next[j]
    if (gone !== undefined && gone === come) {
      yield { kind: 'equal', text: gone }
      i++
      j++
    } else if (gone !== undefined && (come === undefined || commonFrom(i + 1, j) >= commonFrom(i, j + 1))) {
      yield { kind: 'removed', text: gone }
      i++
    } else if (come !== undefined) {
      yield { kind: 'added', text: come }
      j++
    } else return
  }
}
