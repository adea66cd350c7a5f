/** The pieces between the commas, without blanks around them. Some stored records hold a list instead, or nothing. */
export function commaItems(text: unknown): string[] {
  const items = Array.isArray(text) ? text.map(String) : typeof text === 'string' ? text.split(',') : []
  return items.map((item) => item.trim()).filter(Boolean)
}

/**
 * Filter records keep a choice of several codes as one text, "HYBRID,REMOTE", in the order in which they were
 * chosen.
 */
export const csvToSet = (csv: unknown): Set<string> => new Set(commaItems(csv))

export const setToCsv = (values: Iterable<string>): string => [...values].join(',')

/** Takes the value out, or puts it at the end. */
export function toggleCsvValue(csv: unknown, value: string): string {
  const values = csvToSet(csv)
  if (!values.delete(value)) values.add(value)
  return setToCsv(values)
}
