/*
 * Checks how an HH account is named and how its transfer token is kept. An empty identifier gives
 * a label with the account's number, a recognised phone number is formatted, and anything else
 * comes back unchanged.
 */
import { afterEach, expect, it, vi } from 'vitest'
import {
  clearHhAccountTransferToken,
  readHhAccountTransferToken,
  storeHhAccountTransferToken,
} from './hhAccountTransfer'
import { hhAccountLabel } from './hhIdentity'

afterEach(() => {
  vi.unstubAllGlobals()
})

// An address that starts with digits stays an address. Eleven digits that start with 8, an
// unfinished number and one without a country code are shown as typed.
it.each([
  ['', 'Аккаунт #7'],
  ['anna@example.com', 'anna@example.com'],
  ['79991234567@example.com', '79991234567@example.com'],
  ['vk:123456', 'vk:123456'],
  ['79991234567', '+7 (999) 123-45-67'],
  ['+7 999 123-45-67', '+7 (999) 123-45-67'],
  ['+375291234567', '+375 (29) 123-45-67'],
  ['998901234567', '+998 (90) 123-45-67'],
  ['89991234567', '89991234567'],
  ['+7999', '+7999'],
  ['(999) 123-45-67', '(999) 123-45-67'],
])('names the account that signs in with "%s" %s', (identifier, label) => {
  expect(hhAccountLabel(identifier, 7)).toBe(label)
})

it('keeps the latest transfer token, and none where the window has no storage', () => {
  storeHhAccountTransferToken('one')
  storeHhAccountTransferToken('two')
  // An empty token doesn't replace the stored one.
  storeHhAccountTransferToken('')
  expect(readHhAccountTransferToken()).toBe('two')

  vi.stubGlobal('sessionStorage', undefined)
  storeHhAccountTransferToken('three')
  clearHhAccountTransferToken()
  expect(readHhAccountTransferToken()).toBe('')
  vi.unstubAllGlobals()

  // Runs with the real storage back in place, so that no token is left for later tests.
  clearHhAccountTransferToken()
  expect(readHhAccountTransferToken()).toBe('')
})
