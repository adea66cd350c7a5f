import type { Application } from './Application'

const COLUMNS = [
  'applied_at',
  'platform',
  'status',
  'outcome',
  'vacancy_title',
  'employer',
  'vacancy_url',
  'match_score',
  'cover_letter',
] as const

/** A spreadsheet would run a text that begins like a formula, and employers write these texts. */
const cell = (value: string | number | null) =>
  `"${String(value ?? '')
    .replace(/^(?=[=+\-@\t\r])/, "'")
    .replaceAll('"', '""')}"`

/** A table for spreadsheets, which recognise UTF-8 by the mark at its beginning. */
export function csvOf(applications: Application[]): string {
  const rows = applications.map((application) => COLUMNS.map((column) => cell(application[column])).join(','))
  return '\uFEFF' + [COLUMNS.join(','), ...rows].join('\r\n') + '\r\n'
}
