import { serializeSettings } from '@shared/composables/useDirtyTracker'
import { csvToSet, setToCsv } from '@shared/utils/commaList'
import { isRecord } from '@shared/utils/isRecord'
import type { ApplyForm } from './accountFilters'

/** Comma texts of words or codes, which users add and remove one by one. A resume's `experience` is a list of jobs. */
const LISTS: ReadonlySet<string> = new Set([
  'exclude_keywords',
  'description_keywords',
  'industries',
  'experience',
  'work_format',
  'work_schedule_by_days',
])

/** Who writes the letters, and the user's own text: one means nothing without the other. */
const LETTER: ReadonlySet<string> = new Set([
  'use_cover_letter',
  'fixed_cover_letter',
  'coverLetterMode',
  'fixedCoverLetter',
])

/** In place of a value from before the edits that nobody knows. No form has it. */
export const UNKNOWN = '\0'

/**
 * Returns the form from before the edits, with `UNKNOWN` wherever the saved settings have it. Reading them into a form
 * would turn it into a value.
 */
export function withUnknown(form: ApplyForm, saved: object | undefined): ApplyForm {
  const unknown = Object.entries(saved ?? {}).filter(([, value]) => value === UNKNOWN)
  const filters = { ...form.filters, ...Object.fromEntries(unknown) }
  const isLetterKnown = !unknown.some(([key]) => LETTER.has(key))
  return { ...form, filters, fixedCoverLetter: isLetterKnown ? form.fixedCoverLetter : UNKNOWN }
}

const isSame = (one: unknown, other: unknown) => serializeSettings(one) === serializeSettings(other)

/** Returns the values that the user has changed. `before` are those from before their edits. */
export function editsOf<T extends object>(before: { [K in keyof T]?: unknown }, edited: T): Partial<T> {
  const entries = Object.entries(edited)
  const isChanged = ([key, value]: [string, unknown]) => !isSame(before[key as keyof T], value)
  const hasLetter = entries.some((entry) => LETTER.has(entry[0]) && isChanged(entry))
  return Object.fromEntries(
    entries.filter((entry) => (LETTER.has(entry[0]) ? hasLetter : isChanged(entry))),
  ) as Partial<T>
}

/**
 * Returns the present values with the user's edits, which are what differs between `before` and `edited`. All else stays
 * as it is now: it may have been changed elsewhere since.
 */
export function withEdits<T>(present: T, before: unknown, edited: T): T {
  if (isSame(before, edited)) return present
  if (!isRecord(present) || !isRecord(before) || !isRecord(edited)) return edited
  const edits = Object.entries(editsOf<Record<string, unknown>>(before, edited)).map(
    ([key, value]): [string, unknown] => {
      if (LETTER.has(key)) return [key, value]
      const merge = LISTS.has(key) && typeof value === 'string' ? withListEdits : withEdits
      return [key, merge(present[key], before[key], value)]
    },
  )
  return { ...present, ...Object.fromEntries(edits) }
}

/** A word that was added elsewhere stays, and so does one that the user has added. */
function withListEdits(present: unknown, before: unknown, edited: unknown): unknown {
  // Exactly as the user has typed it.
  if (before === UNKNOWN || isSame(present, before)) return edited
  const [had, has] = [csvToSet(before), csvToSet(edited)]
  const kept = [...csvToSet(present)].filter((item) => has.has(item) || !had.has(item))
  const added = [...has].filter((item) => !had.has(item))
  return setToCsv(new Set([...kept, ...added]))
}
