export interface WordChangePart {
  /** In both texts, only in the old one, or only in the new one. */
  kind: 'equal' | 'removed' | 'added'
  text: string
}

export interface WordChanges {
  /** In reading order; neighbours differ in kind. */
  parts: WordChangePart[]
  /** The texts are too long for a comparison word by word: everything between their common ends counts as one change. */
  grouped: boolean
}

/** The comparison keeps a table of (old tokens + 1) × (new tokens + 1) counts: 4 MB at the most. */
const MAX_CELLS = 1e6

/** Words, the white space between them, and runs of any other characters. Joined they give the text back. */
const tokensOf = (text: string): string[] => text.match(/\s+|[\p{L}\p{N}_]+|[^\s\p{L}\p{N}_]+/gu) ?? []

/** What has to go and what has to come to turn one text into the other. A replaced word goes first. */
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
  // At [i, j]: how many tokens the rests of both texts, from i and from j on, have in common in the same order.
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
