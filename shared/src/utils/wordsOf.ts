/**
 * A table of texts for codes that the service or the sidecar sends.
 * Each text is a function, so that it follows the interface language. For choices in a form use `labelled`.
 */
export type Words = Readonly<Record<string, () => string>>

/** The text for a code, or undefined when the table doesn't know the code. */
export function wordsOf(table: Words, code: string): string | undefined {
  return Object.hasOwn(table, code) ? table[code]?.() : undefined
}
