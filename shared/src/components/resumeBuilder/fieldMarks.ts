/** Attributes that mark a field as invalid. `error` is the message below it. */
export interface FieldMark {
  error?: string
  'aria-invalid'?: 'true'
}

/**
 * Returns the mark for the field at `path`. An error of a whole entry, such as "experience.1", marks all of its fields,
 * and one of "start.month" also marks "start". The message is shown only at the field that the error names.
 */
export function fieldMark(errors: Readonly<Record<string, string>>, path: string): FieldMark {
  const below = Object.keys(errors).find((key) => key === path || key.startsWith(`${path}.`))
  if (below !== undefined) return { error: errors[below], 'aria-invalid': 'true' }
  return Object.keys(errors).some((key) => path.startsWith(`${key}.`)) ? { 'aria-invalid': 'true' } : {}
}
