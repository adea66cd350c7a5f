/**
 * A table of texts for codes that the service or the sidecar sends.
 * Each text is a function, so that it follows the interface language. For choices in a form use `labelled`.
 */
export type Words<Details extends unknown[] = []> = Readonly<Record<string, (...details: Details) => string>>

/** The text for a code, or undefined when the table doesn't know the code. */
export function wordsOf<Details extends unknown[]>(
  table: Words<Details>,
  code: string,
  ...details: Details
): string | undefined {
  return Object.hasOwn(table, code) ? table[code]?.(...details) : undefined
}
