import { interfaceLocale } from '@shared/i18n'

/** "1 234,5" in Russian, "1,234.5" in English. */
export function numberText(value: number): string {
  return value.toLocaleString(interfaceLocale.value)
}

/** "19:30" in English, too: texts and schedules of the interface are written so. */
const time = { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const

/** Without the year if it is the present one, otherwise with it: "5 мар. 2025". */
const SHORT_FORMS = {
  /** 5 мар. */
  day: { day: 'numeric', month: 'short' },
  /** 5 мар., 09:30 */
  dayAndTime: { day: 'numeric', month: 'short', ...time },
  /** 05.03, 09:30 */
  digitsAndTime: { day: '2-digit', month: '2-digit', ...time },
  /** 5 марта */
  longDay: { day: 'numeric', month: 'long' },
} satisfies Record<string, Intl.DateTimeFormatOptions>

const DATE_FORMS = {
  ...SHORT_FORMS,
  /** 05.03, for days that need no year, such as the last seven. */
  digits: { day: '2-digit', month: '2-digit' },
  /** 05.03.2026 */
  date: { day: '2-digit', month: '2-digit', year: 'numeric' },
  /** 05.03.2026, 09:30 */
  dateAndTime: { day: '2-digit', month: '2-digit', year: 'numeric', ...time },
  /** 5 марта 2026 */
  longDate: { day: 'numeric', month: 'long', year: 'numeric' },
  /** 5 марта 2026 в 09:30 */
  longDateAndTime: { day: 'numeric', month: 'long', year: 'numeric', ...time },
  /** 09:30 */
  time,
  /** 09:30:15 */
  timeWithSeconds: { ...time, second: '2-digit' },
} satisfies Record<string, Intl.DateTimeFormatOptions>

const formatters = new Map<string, Intl.DateTimeFormat>()

/** Making a formatter takes about as long as rendering a whole row of a list, so each is made only once. */
function formatterFor(options: Intl.DateTimeFormatOptions): Intl.DateTimeFormat {
  // The computer may travel to another time zone.
  const key = JSON.stringify([interfaceLocale.value, options, new Date().getTimezoneOffset()])
  const known = formatters.get(key) ?? new Intl.DateTimeFormat(interfaceLocale.value, options)
  formatters.set(key, known)
  return known
}

/** The job board's own clock, for `dateText`. */
export const MOSCOW_TIME = { timeZone: 'Europe/Moscow' } as const

/**
 * A date or time in the interface language, by the computer's clock unless `clock` names a time zone.
 * Returns an empty text for a missing or unreadable date: `dateText(run.finished_at, 'day') || t('Дата неизвестна')`.
 */
export function dateText(
  value: string | number | Date | null | undefined,
  form: keyof typeof DATE_FORMS,
  clock?: { timeZone: string },
): string {
  const date = new Date(value ?? NaN)
  if (Number.isNaN(date.getTime())) return ''
  // "2026-03-05" names a day, not a moment: west of Greenwich the local clock would show the day before.
  const isDay = typeof value === 'string' && /^\d{4}-\d\d-\d\d$/.test(value)
  const ownClock = isDay ? { timeZone: 'UTC' } : clock
  const year = { year: 'numeric' } as const
  const isPresentYear = () =>
    formatterFor({ ...year, ...ownClock }).format(date) ===
    formatterFor({ ...year, ...clock }).format(new Date())
  const needsYear = form in SHORT_FORMS && !isPresentYear()
  const text = formatterFor({ ...DATE_FORMS[form], ...(needsYear && year), ...ownClock }).format(date)
  // Russian locale data puts "г." after a year.
  return text.replace(/\sг\./, '')
}
