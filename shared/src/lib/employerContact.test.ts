/*
 * Pins down which lines of a user's wishes count as contacts, and which contact is chosen when the
 * profile has some too.
 */
import { expect, it } from 'vitest'
import { employerContact, wishesContactLines } from './employerContact'

// Lines come back whole but trimmed, and cut to 200 characters: 6 + 194. A nick needs more than
// three letters, and a phone number inside a longer row of digits doesn't count.
it.each([
  ['Пиши коротко\n  Telegram: @anna_s  ', ['Telegram: @anna_s']],
  [
    'мой ник@anna\r\nпочта: anna+work@mail.example.com',
    ['мой ник@anna', 'почта: anna+work@mail.example.com'],
  ],
  ['@ann — слишком короткий ник', []],
  ['anna@почта и a.@domain — не контакты', []],
  ['пиши в https://t.me/a', ['пиши в https://t.me/a']],
  ['+7 (912) 345-67-89', ['+7 (912) 345-67-89']],
  ['тел.89123456789', ['тел.89123456789']],
  ['счёт 891234567890, договор 189123456789', []],
  [`@anna ${'a'.repeat(300)}`, [`@anna ${'a'.repeat(194)}`]],
  [null, []],
])('finds the contacts in %j', (wishes, lines) => {
  expect(wishesContactLines(wishes)).toEqual(lines)
})

// Wishes come before telegram, and telegram before email; a lone "@" counts as no nick.
it.each([
  ['@anna\n+79123456789', { telegram: 'other' }, { source: 'wishes', value: '@anna, +79123456789' }],
  ['Пиши коротко', { telegram: ' @anna ', email: 'a@b.ru' }, { source: 'telegram', value: '@anna' }],
  ['', { telegram: '@', email: ' a@b.ru ' }, { source: 'email', value: 'a@b.ru' }],
  ['', { telegram: null }, { source: 'none' }],
  ['', null, { source: 'none' }],
])('chooses a contact from %j and %j', (wishes, profile, contact) => {
  expect(employerContact(wishes, profile)).toEqual(contact)
})
