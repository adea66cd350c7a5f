import { t } from '@shared/i18n'

/** A country whose phone numbers HH accepts for signing in. */
export interface PhoneCountry {
  readonly iso: 'RU' | 'BY' | 'KZ' | 'UZ'
  readonly name: string
  readonly flag: string
  /** The calling code without "+". */
  readonly code: string
  /** How many digits follow the code. */
  readonly nationalLength: number
  readonly placeholder: string
}

const phoneCountry = (name: () => string, country: Omit<PhoneCountry, 'name'>): PhoneCountry => ({
  ...country,
  get name() {
    return name()
  },
})

const RUSSIA = phoneCountry(() => t('Россия'), {
  iso: 'RU',
  flag: '🇷🇺',
  code: '7',
  nationalLength: 10,
  placeholder: '(912) 345-67-89',
})

export const HH_PHONE_COUNTRIES: readonly PhoneCountry[] = [
  RUSSIA,
  phoneCountry(() => t('Беларусь'), {
    iso: 'BY',
    flag: '🇧🇾',
    code: '375',
    nationalLength: 9,
    placeholder: '(29) 123-45-67',
  }),
  phoneCountry(() => t('Казахстан'), {
    iso: 'KZ',
    flag: '🇰🇿',
    code: '7',
    nationalLength: 10,
    placeholder: '(701) 234-56-78',
  }),
  phoneCountry(() => t('Узбекистан'), {
    iso: 'UZ',
    flag: '🇺🇿',
    code: '998',
    nationalLength: 9,
    placeholder: '(90) 123-45-67',
  }),
]

export const DEFAULT_PHONE_COUNTRY = RUSSIA

const CALLING_CODES = [...new Set(HH_PHONE_COUNTRIES.map(({ code }) => code))].sort(
  (one, other) => other.length - one.length,
)

export interface ParsedPhone {
  /** Null when HH accepts no numbers with the typed calling code. */
  country: PhoneCountry | null
  national: string
  /** The calling code is still being typed. */
  pending: boolean
  /** Shown while the number can't be formatted yet. */
  display: string
}

export const unmaskPhone = (text: string): string => text.replaceAll(/\D/g, '')

/** Whether the text is a login rather than a phone number: it contains a letter or "@". */
export const isLoginLike = (text: string): boolean => /[\p{L}@]/u.test(text)

export const isPhoneInput = (text: string): boolean => /^[+\d]/.test(text.trim()) && !isLoginLike(text)

/** Formats the digits typed so far: "(912) 345-6". */
export function formatNationalPhone(nationalDigits: string, country: PhoneCountry): string {
  const digits = unmaskPhone(nationalDigits).slice(0, country.nationalLength)
  const head = country.nationalLength - 7
  const parts = [
    digits.slice(0, head),
    digits.slice(head, head + 3),
    digits.slice(head + 3, head + 5),
    digits.slice(head + 5),
  ]
  return parts.map((part, index) => part && ['(', ') ', '-', '-'][index] + part).join('')
}

/** Russia and Kazakhstan share a calling code: the one that is already chosen stays. */
function countryByCode(code: string, current: PhoneCountry): PhoneCountry | null {
  if (current.code === code) return current
  return HH_PHONE_COUNTRIES.find((country) => country.code === code) ?? null
}

function parseInternational(digits: string, current: PhoneCountry): ParsedPhone {
  const code = CALLING_CODES.find((known) => digits.startsWith(known))
  const country = code ? countryByCode(code, current) : null
  if (country) {
    const national = digits.slice(country.code.length).slice(0, country.nationalLength)
    return { country, national, pending: false, display: '' }
  }
  const pending = CALLING_CODES.some((known) => known.startsWith(digits))
  return { country: pending ? current : null, national: '', pending, display: `+${digits}` }
}

/** Removes the prefix of calls within the country: 8 or 7 in Russia and Kazakhstan, 80 or 0 in Belarus. */
function withoutTrunkPrefix(digits: string, { code, iso }: PhoneCountry): string {
  if (code === '7' && /^[78]\d{10}$/.test(digits)) return digits.slice(1)
  if (iso === 'BY' && /^80\d{9}$/.test(digits)) return digits.slice(2)
  if (iso === 'BY' && /^0\d{9}$/.test(digits)) return digits.slice(1)
  return digits
}

/** Reads a phone number while it is being typed. `current` is the chosen country. */
export function parsePhoneTyping(raw: string, current: PhoneCountry): ParsedPhone {
  const digits = unmaskPhone(raw)
  if (raw.trim().startsWith('+')) return parseInternational(digits, current)

  // Too long for a Russian number: the text must start with a calling code without its "+".
  const abroad = HH_PHONE_COUNTRIES.find(
    ({ code, nationalLength }) =>
      code.length > 1 && digits.startsWith(code) && digits.length >= code.length + nationalLength,
  )
  const country = abroad ?? current
  const national = abroad ? digits.slice(abroad.code.length) : withoutTrunkPrefix(digits, current)
  return { country, national: national.slice(0, country.nationalLength), pending: false, display: '' }
}

/** Returns the number as the server stores it: without "+" if the calling code is 7. */
export function submitPhone({ code }: PhoneCountry, nationalDigits: string): string {
  const number = code + unmaskPhone(nationalDigits)
  return code === '7' ? number : `+${number}`
}

/** Formats a stored phone number. Any other text is returned unchanged. */
export function formatPhoneInput(text: string): string {
  const value = text.trim()
  if (isLoginLike(value)) return value
  const { country, national } = parsePhoneTyping(
    value.startsWith('+') ? value : `+${value}`,
    DEFAULT_PHONE_COUNTRY,
  )
  return country && national.length === country.nationalLength
    ? `+${country.code} ${formatNationalPhone(national, country)}`
    : value
}
