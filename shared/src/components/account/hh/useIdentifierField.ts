import { computed, reactive, toRefs } from 'vue'
import {
  DEFAULT_PHONE_COUNTRY,
  formatNationalPhone,
  isLoginLike,
  isPhoneInput,
  type ParsedPhone,
  parsePhoneTyping,
  type PhoneCountry,
  submitPhone,
  unmaskPhone,
} from '@shared/composables/usePhoneMask'

const EMAIL_RE = /^[^\s@]+@[^\s@]+\.[^\s@]+$/

export const isEmail = (text: string): boolean => EMAIL_RE.test(text.trim())

/** Where the code is sent. */
type CodeDestination = 'email' | 'phone'

interface Field {
  text: string
  destination: CodeDestination
  country: PhoneCountry
  /** hh.ru doesn't accept numbers with the typed calling code. */
  unsupported: boolean
  /** The text is read as a phone number. */
  phoneMode: boolean
}

export type IdentifierField = ReturnType<typeof useIdentifierField>

const withoutMask = (text: string) => text.replaceAll(/[()\s-]/g, '')

/**
 * The state of the field for an e-mail address or phone number. When a code by phone is wanted, it formats what looks
 * like a number; once the text turns out to be an e-mail address, it shows again what the user typed.
 */
export function useIdentifierField() {
  const field = reactive<Field>({
    text: '',
    destination: 'email',
    country: DEFAULT_PHONE_COUNTRY,
    unsupported: false,
    phoneMode: false,
  })
  /** A "+" was typed, and the calling code follows. */
  let typingCode = false
  /** What the user typed, without the brackets, dashes and spaces that the field added. */
  let typed = ''
  /** The field's text after the last input. When it differs from `text`, the program has changed `text` since. */
  let handled = ''

  const isEmailLike = computed(() => isLoginLike(field.text))
  const isPhone = computed(() => {
    if (field.destination === 'email') return false
    return field.text.trim() ? !isEmailLike.value && /[+\d]/.test(field.text) : field.phoneMode
  })
  const isValid = computed(() => {
    if (field.destination === 'email' || isEmailLike.value) return isEmail(field.text)
    return !field.unsupported && unmaskPhone(field.text).length === field.country.nationalLength
  })
  /** The e-mail address or phone number as it is sent. */
  const value = computed(() => (isPhone.value ? submitPhone(field.country, field.text) : field.text.trim()))

  /** Keeps `typed` up to date. Returns true when characters were added or deleted only at the end of a phone number. */
  function track(raw: string, previous: string, inputType: string): boolean {
    if (previous !== handled) typed = withoutMask(previous)
    if (!field.phoneMode) {
      typed = raw
      return false
    }
    if (previous && raw.startsWith(previous) && inputType !== 'insertFromPaste') {
      typed += raw.slice(previous.length)
      return true
    }
    if (previous.startsWith(raw) && inputType.startsWith('delete')) {
      const lost = unmaskPhone(previous).length - unmaskPhone(raw).length
      const left = unmaskPhone(typed).length - lost
      while (unmaskPhone(typed).length > left && typed) typed = typed.slice(0, -1)
      return true
    }
    typed = withoutMask(raw)
    return false
  }

  function leavePhone(text: string): string {
    field.phoneMode = typingCode = false
    return text
  }

  /** Returns the text to show after the user has changed it to `raw`. */
  function read(raw: string, inputType: string): string {
    field.unsupported = false
    if (field.destination === 'email') return leavePhone(raw)
    const onlyEnd = track(raw, field.text, inputType)
    if (isLoginLike(raw)) return leavePhone((typed = onlyEnd ? typed : raw))
    const text = raw.trim()
    if (!text) return leavePhone('')
    field.phoneMode = true
    if (text === '+') {
      typingCode = true
      return ''
    }
    return readNumber(text)
  }

  function readNumber(text: string): string {
    let parsed = parsePhoneTyping(text, field.country)
    if (typingCode && /^\d+$/.test(text)) {
      const withCode = parsePhoneTyping(`+${text}`, field.country)
      if (withCode.pending) return text
      typingCode = false
      if (withCode.country) parsed = withCode
    }
    return show(parsed)
  }

  function show({ country, national, pending, display }: ParsedPhone): string {
    field.unsupported = !country
    if (!country || pending) return display
    field.country = country
    return formatNationalPhone(national, country)
  }

  /** Handles an input event. Afterwards the input must show `text`, which may differ from `raw`. */
  function type(raw: string, inputType = ''): void {
    field.text = handled = read(raw, inputType)
  }

  function chooseCountry(country: PhoneCountry): void {
    field.country = country
    field.unsupported = false
    if (isPhone.value) field.text = formatNationalPhone(field.text, country)
  }

  function clear(): void {
    field.text = leavePhone('')
    field.unsupported = false
  }

  /** Empties the field and sets where the code is sent. */
  function aimAt(destination: CodeDestination): void {
    clear()
    field.destination = destination
    field.country = DEFAULT_PHONE_COUNTRY
  }

  /** Shows an e-mail address or phone number that was sent before. */
  function fill(identifier: string): void {
    clear()
    field.phoneMode = isPhoneInput(identifier)
    field.destination = field.phoneMode ? 'phone' : 'email'
    field.text = field.phoneMode
      ? show(parsePhoneTyping(identifier, DEFAULT_PHONE_COUNTRY)) || identifier
      : identifier
  }

  return reactive({
    ...toRefs(field),
    isEmailLike,
    isPhone,
    isValid,
    value,
    type,
    chooseCountry,
    clear,
    aimAt,
    fill,
  })
}
