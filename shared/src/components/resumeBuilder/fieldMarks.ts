/** Marks a field of the draft: `error` is the text under it. */
export interface FieldMark {
  error?: string
  'aria-invalid'?: 'true'
}

/**
 * Finds out whether an error concerns the field at `path`. An error of a whole entry marks all its fields, and one of
 * "start.month" also marks "start"; but only the named field shows the text.
 */
export function fieldMark(errors: Readonly<Record<string, string>>, path: string): FieldMark {
  const below = Object.keys(errors).find((key) => key === path || key.startsWith(`${path}.`))
  if (below !== undefined) return { error: errors[below], 'aria-invalid': 'true' }
  return Object.keys(errors).some((key) => path.startsWith(`${key}.`)) ? { 'aria-invalid': 'true' } : {}
}
