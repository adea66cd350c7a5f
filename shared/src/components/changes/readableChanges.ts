import type { WordChangePart } from '@shared/utils/wordChanges'

/** Fewer common words in a row are a coincidence. */
const LEAST_COMMON_WORDS = 3

const wordCount = (text: string): number => text.match(/[\p{L}\p{N}_]+/gu)?.length ?? 0

/**
 * Makes the changes of a rewritten text readable: two changes with only a word or two in common between them become one,
 * so that the old sentence stands as a whole before the new one.
 */
export function readableChanges(parts: readonly WordChangePart[]): WordChangePart[] {
  const result: WordChangePart[] = []
  const change = { removed: '', added: '' }
  /** Common words after a change, until it is known whether another change follows. */
  let between = ''

  function endChange(common: string): void {
    const all = [
      { kind: 'removed' as const, text: change.removed },
      { kind: 'added' as const, text: change.added },
      { kind: 'equal' as const, text: common },
    ]
    result.push(...all.filter(({ text }) => text))
    change.removed = change.added = between = ''
  }

  for (const { kind, text } of parts) {
    if (kind !== 'equal') {
      change.removed += between
      change.added += between
      between = ''
      change[kind] += text
    } else {
      const isAfterChange = change.removed !== '' || change.added !== ''
      if (isAfterChange && wordCount(text) < LEAST_COMMON_WORDS) between = text
      else endChange(text)
    }
  }
  endChange(between)
  return result
}
