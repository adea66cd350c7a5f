import { interfaceLanguage } from '@shared/i18n'

// Tables, because the browser's Russian names end with a point and its dates with "г."
const SHORT = {
  ru: ['янв', 'фев', 'мар', 'апр', 'май', 'июн', 'июл', 'авг', 'сен', 'окт', 'ноя', 'дек'],
  en: ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'],
}
const FULL = {
  ru: [
    ...['Январь', 'Февраль', 'Март', 'Апрель', 'Май', 'Июнь'],
    ...['Июль', 'Август', 'Сентябрь', 'Октябрь', 'Ноябрь', 'Декабрь'],
  ],
  en: [
    ...['January', 'February', 'March', 'April', 'May', 'June'],
    ...['July', 'August', 'September', 'October', 'November', 'December'],
  ],
}

/** Returns the short name of a month such as "2026-05". Any other text is returned unchanged. */
export function formatMonthLabel(month: string): string {
  return nameOf(month, SHORT) ?? month
}

/** Returns the full name with the year. */
export function formatMonthLabelLong(month: string): string {
  const name = nameOf(month, FULL)
  return name ? `${name} ${month.slice(0, 4)}` : month
}

function nameOf(month: string, names: typeof SHORT): string | undefined {
  if (!/^\d{4}-\d{2}$/.test(month)) return undefined
  return names[interfaceLanguage.value][Number(month.slice(5)) - 1]
}
