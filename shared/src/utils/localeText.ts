import { interfaceLocale } from '@shared/i18n'

/** "1 234,5" in Russian, "1,234.5" in English. */
export function numberText(value: number): string {
  return value.toLocaleString(interfaceLocale.value)
}

/** "19:30" in English, too: texts and schedules of the interface are written so. */
const time = { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const

const DATE_FORMS = {
  /** 5 мар. */
  day: { day: 'numeric', month: 'short' },
  /** 5 мар., 09:30 */
  dayAndTime: { day: 'numeric', month: 'short', ...time },
  /** 05.03 */
  digits: { day: '2-digit', month: '2-digit' },
  /** 05.03, 09:30 */
  digitsAndTime: { day: '2-digit', month: '2-digit', ...time },
  /** 5 марта */
  longDay: { day: 'numeric', month: 'long' },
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
 * A date or time in the interface language, by the computer's clock unless `options` name a time zone.
 * Returns an empty text for a missing or unreadable date: `dateText(run.finished_at, 'day') || t('Дата неизвестна')`.
 */
export function dateText(
  value: string | number | Date | null | undefined,
  form: keyof typeof DATE_FORMS,
  options?: Intl.DateTimeFormatOptions,
): string {
  const date = new Date(value ?? NaN)
  if (Number.isNaN(date.getTime())) return ''
  // "2026-03-05" names a day, not a moment: west of Greenwich the local clock would show the day before.
  const zone = typeof value === 'string' && /^\d{4}-\d\d-\d\d$/.test(value) && { timeZone: 'UTC' }
  const text = formatterFor({ ...DATE_FORMS[form], ...options, ...zone }).format(date)
  // Russian locale data puts "г." after a year.
  return text.replace(/\sг\./, '')
}
