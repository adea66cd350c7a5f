import { interfaceLanguage } from '@shared/i18n'

/** Words and signs before a number: "от", "Зарплата, ", "≈". "тыс." and "млн" change the number, so they stay. */
const BEFORE = /^(?!\D*(тыс|млн))(\D*\p{L}\D*|[^\d.,−-]+)/iu
/** The same after it: "₽ на руки", "года", but not "к", "т.р.", "тыс.", and the like. */
const AFTER = /\s*(?![кkтtмm]+(?!\p{L})|тр(?!\p{L})|ты[срщ]|th|мил|мл|mil|ml|bil|bn)[^\d\s.,−–-]\D*$/iu
/** Longer texts aren't numbers, and would take long to read. */
const LONGEST = 200
/**
 * Blanks of every kind, and invisible characters. Where two blanks meet, something between them may be missing; a tab or a
 * new line separates two numbers.
 */
const BLANKS = /(?<!\s)[^\S\t\r\n](?!\s)|\p{Cf}/gu
/** A dot or comma separates thousands if exactly three digits follow, and more than a zero precedes: "0.125". */
const WITH_THOUSANDS = /^-?0*[1-9]\d*([.,]\d{3}(?!\d))+/

/**
 * Reads a number that a person has typed or pasted, in Russian or English notation: "1.500.000", "150 000,50 ₽". Returns
 * its digits with a dot before the decimals, an empty text if there is nothing, and null if it isn't a number.
 */
export function readDigits(text: string): string | null {
  if (text.trim() === '') return ''
  if (text.length > LONGEST) return null
  const digits = text
    .trim()
    .replace(BEFORE, '')
    .replace(AFTER, '')
    .trim()
    .replace(BLANKS, '')
    .replace('−', '-')
    .replace(WITH_THOUSANDS, (whole) => whole.replace(/[.,]/g, ''))
    .replace(',', '.')
  return /^-?(\d+\.?\d*|\.\d+)$/.test(digits) ? digits.replace(/\.$/, '') : null
}

/** The same as a number: null if there is nothing, and NaN if it isn't a number. */
export function readNumber(text: string): number | null {
  const digits = readDigits(text)
  return digits === '' ? null : Number(digits ?? NaN)
}

/** Whether a typed text can be a part of a number. */
export const isNumeric = (text: string): boolean => /^[\d\s.,−–\p{Sc}-]*$/u.test(text)

/** Returns the text with which a field shows a number, or digits. `readNumber` reads the same number again. */
export function editableNumber(value: number | string): string {
  const digits = value.toLocaleString('en', { useGrouping: false, maximumFractionDigits: 20 })
  // Three decimals would be read as thousands.
  return digits.replace(/\.\d{3}$/, '$&0').replace('.', interfaceLanguage.value === 'en' ? '.' : ',')
}
