import { expect, it } from 'vitest'
import { useIdentifierField } from './useIdentifierField'

const BACKSPACE = '⌫'

/** A field aimed at a phone, after these keys at its end. */
function typed(keys: string) {
  const field = useIdentifierField()
  field.aimAt('phone')
  for (const key of keys) {
    if (key === BACKSPACE) field.type(field.text.slice(0, -1), 'deleteContentBackward')
    else field.type(field.text + key, 'insertText')
  }
  return field
}

function pasted(text: string) {
  const field = typed('')
  field.type(text, 'insertFromPaste')
  return field
}

it.each([
  ['912', 'RU', '(912'],
  ['89123456789', 'RU', '(912) 345-67-89'],
  ['+', 'RU', ''],
  ['+37', 'RU', '37'],
  ['+375', 'BY', ''],
  ['+375291234567', 'BY', '(29) 123-45-67'],
  ['+8', 'RU', '(8'],
  ['912⌫⌫⌫', 'RU', ''],
  ['8i', 'RU', '8i'],
  ['8912i', 'RU', '8912i'],
  ['89⌫i', 'RU', '8i'],
  ['8i⌫9x', 'RU', '89x'],
  ['79001234567@example.com', 'RU', '79001234567@example.com'],
])('typing %s leaves %s with "%s"', (keys, iso, text) => {
  const field = typed(keys)
  expect([field.country.iso, field.text]).toEqual([iso, text])
})

it('takes a pasted number with its country, or says that the board does not', () => {
  expect(pasted('998901234567')).toMatchObject({ isValid: true, value: '+998901234567' })
  expect(pasted('8 (912) 345-67-89')).toMatchObject({ isValid: true, value: '79123456789' })
  expect(pasted('+380 44 123 45 67')).toMatchObject({
    text: '+380441234567',
    unsupported: true,
    isValid: false,
  })
})

it('shows the typed digits in the mask of the country that is chosen', () => {
  const field = typed('2912345678')
  const belarus = pasted('375291234567').country
  field.chooseCountry(belarus)
  expect(field).toMatchObject({ text: '(29) 123-45-67', isValid: true, value: '+375291234567' })
})

it.each([
  ['79123456789', 'phone', '(912) 345-67-89', '79123456789'],
  ['+375291234567', 'phone', '(29) 123-45-67', '+375291234567'],
  ['79123456789@example.com', 'email', '79123456789@example.com', '79123456789@example.com'],
])('puts back %s as it was sent', (identifier, destination, text, value) => {
  const field = useIdentifierField()
  field.fill(identifier)
  expect(field).toMatchObject({ destination, text, value, isValid: true })
})
