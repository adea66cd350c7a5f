/** Four to eight digits, "123 456" or "12-34", but no part of a date, a telephone number or a name. */
const CODE =
  /(?<![\p{L}\d]|\d[.\p{Pd}])(\d{4,8}|\d\d\p{Pd}\d\d|(?<!\d\s)\d{3}[\s\p{Pd}]\d{3}(?!\s\d))(?![.\p{Pd}]?\d)/gu

/**
 * Returns the code for a sign-in from a copied text, such as "Код: 1234". Empty if there is none, or if several numbers
 * could be it.
 */
export function copiedCode(text: string): string {
  const codes = new Set(text.match(CODE)?.map((code) => code.replace(/\D/g, '')))
  return codes.size === 1 ? [...codes].join() : ''
}
