/*
 * Checks the phone functions as pure text conversions: digits to a formatted number, and typed
 * text through `parsePhoneTyping` to what `submitPhone` sends.
 */
import { expect, it } from 'vitest'
import { formatNationalPhone, HH_PHONE_COUNTRIES, parsePhoneTyping, submitPhone } from './usePhoneMask'

const countryOf = (iso: string) => {
  const found = HH_PHONE_COUNTRIES.find((country) => country.iso === iso)
  if (!found) throw new Error(`no country ${iso}`)
  return found
}

it('writes no separator before the digit that follows it', () => {
  const grown = (digits: string, iso: string) =>
    Array.from(digits, (_, last) => formatNationalPhone(digits.slice(0, last + 1), countryOf(iso)))
  // The eleventh digit exceeds the ten of a Russian number and is cut, so the last two entries are
  // equal.
  expect(grown('91234567890', 'RU')).toEqual([
    '(9',
    '(91',
    '(912',
    '(912) 3',
    '(912) 34',
    '(912) 345',
    '(912) 345-6',
    '(912) 345-67',
    '(912) 345-67-8',
    '(912) 345-67-89',
    '(912) 345-67-89',
  ])
  expect(grown('291234567', 'BY').at(-1)).toBe('(29) 123-45-67')
})

// A full number with a foreign code overrides the chosen country: 998 and nine digits are read as
// Uzbek although BY is chosen.
it.each([
  ['+7 912 345-67-89', 'RU', '79123456789'],
  ['+7 701 234 56 78', 'KZ', '77012345678'],
  ['8 (912) 345-67-89', 'RU', '79123456789'],
  ['9123456789', 'RU', '79123456789'],
  ['375291234567', 'RU', '+375291234567'],
  ['998901234567', 'BY', '+998901234567'],
  ['+998901234567', 'RU', '+998901234567'],
  ['80291234567', 'BY', '+375291234567'],
  ['0291234567', 'BY', '+375291234567'],
])('%s, with %s chosen, is sent as %s', (typed, iso, sent) => {
  const { country, national } = parsePhoneTyping(typed, countryOf(iso))
  expect(country && submitPhone(country, national)).toBe(sent)
})

// '+37' can still become 375 and '+99' 998, so the chosen country stays; 380 begins none of the
// known codes and gives null.
it.each([
  ['+', true],
  ['+37', true],
  ['+99', true],
  ['+380441234567', false],
])('shows %s as typed: the code goes on (%s) or is not taken', (typed, pending) => {
  const parsed = parsePhoneTyping(typed, countryOf('KZ'))
  expect(parsed).toMatchObject({ pending, display: typed, country: pending ? { iso: 'KZ' } : null })
})
