/** The same record with its keys in one fixed order, for texts that must not depend on how it was built. */
export function sortedByKey(record: Record<string, unknown>): Record<string, unknown> {
  return Object.fromEntries(Object.entries(record).sort(([a], [b]) => (a < b ? -1 : 1)))
}
