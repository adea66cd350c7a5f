/*
 * Checks how versions are compared, which download page may be opened and what happens when the
 * service gives no usable answer. In doubt the client counts as supported, and the address falls
 * back to the service's own page.
 */
import { expect, it, vi } from 'vitest'
import { checkVersionGate, DEFAULT_DOWNLOAD_URL, isClientOutdated, safeDownloadUrl } from './versionGate'

it.each([
  ['1.1.24', '1.1.25', true],
  ['1.9', '1.10', true],
  [' 1.1.24 ', '1.2', true],
  ['2', '1.99.99', false],
  ['1.1.24', '1.1.24.0', false],
  ['1.1.24-beta.2', '1.1.24', false],
  ['dev', '9.0', false],
  ['1.1.24', 'v9', false],
  ['1.1.24', '', false],
  ['1.1.24', undefined, false],
])('a client %j, where the service wants %j, is outdated: %j', (current, minimum, outdated) => {
  // Segments are compared as numbers, so 1.9 is older than 1.10, and a missing segment counts as
  // 0, so 1.1.24 equals 1.1.24.0. A text that doesn't start with a digit makes the two count as
  // equal.
  expect(isClientOutdated(current, minimum)).toBe(outdated)
})

it('opens only pages of the service itself', () => {
  const offered = [
    'https://zelvora.example/get',
    'https://dl.zelvora.example/app',
    'http://zelvora.example/get',
    'https://evilzelvora.example/get',
    'https://zelvora.example.evil.example/get',
    'javascript:alert(1)',
    '/desktop',
    null,
  ]
  // A subdomain must end with ".zelvora.example"; the leading dot rules out "evilzelvora.example".
  // "/desktop" can't be parsed without a base, so it gets the fallback like the other unsuitable
  // values.
  const opened = offered.map((url) => safeDownloadUrl(url, 'https://zelvora.example'))
  expect(opened).toEqual([
    ...offered.slice(0, 2),
    ...Array<string>(6).fill('https://zelvora.example/desktop'),
  ])
})

it.each([
  ['the service is down', () => Promise.reject(new Error('down'))],
  ['its answer is nonsense', () => Promise.resolve({ min_version: 9 as unknown as string })],
])('lets the user in when %s', async (_, fetchGate) => {
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {})
  // The number 9 has no trim(), so the comparison throws inside the try block and ends in the same
  // catch as the rejected request.
  const gate = await checkVersionGate({ current: '1.1.24', fetchGate })
  expect(gate).toEqual({ outdated: false, minVersion: '', downloadUrl: DEFAULT_DOWNLOAD_URL })
  expect(warned).toHaveBeenCalledOnce()
  warned.mockRestore()
})
