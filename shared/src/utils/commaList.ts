/**
 * Filter records keep a choice of several codes as one text, "HYBRID,REMOTE", in the order in which they were
 * chosen. Some stored records hold a list instead, or nothing.
 */
export function csvToSet(csv: unknown): Set<string> {
  const items = Array.isArray(csv) ? csv.map(String) : typeof csv === 'string' ? csv.split(',') : []
  return new Set(items.map((item) => item.trim()).filter(Boolean))
}

export const setToCsv = (values: Iterable<string>): string => [...values].join(',')

/** Takes the value out, or puts it at the end. */
export function toggleCsvValue(csv: unknown, value: string): string {
  const values = csvToSet(csv)
  if (!values.delete(value)) values.add(value)
  return setToCsv(values)
}
