/*
 * Checks which addresses may leave the application and which file address counts as the window's
 * own page. The two tables call the checks directly. The test between them goes through
 * openExternalSafe with a fake opener, to see that a refusal rejects before anything is opened.
 */
import { expect, it, vi } from 'vitest'
import { isAllowedExternalUrl, openExternalSafe, WEB_AND_MAIL, WEB_ONLY } from './externalLinks'
import { isOwnRendererUrl } from './ownRendererUrl'

// The leading space and the trailing no-break space are refused because trimming changes the
// address, the tab and the line break because they are control characters.
it.each([
  ['https://hh.ru/search?text=data engineer', true],
  ['http://127.0.0.1:4780/confirm', true],
  ['mailto:help@zelvora.example', true],
  ['javascript:alert(1)', false],
  ['file:///etc/passwd', false],
  ['https://user@hh.ru/', false],
  ['https://:secret@hh.ru/', false],
  ['https://', false],
  [' https://hh.ru/', false],
  ['https://hh.ru/\u00a0', false],
  ['https://hh.ru/\tpath', false],
  ['java\nscript:alert(1)', false],
  ['', false],
  [{ href: 'https://hh.ru/' }, false],
])('decides whether %j may leave the application: %s', (url, isAllowed) => {
  expect(isAllowedExternalUrl(url, WEB_AND_MAIL)).toBe(isAllowed)
})

it('fails for a refused address, and quotes only its beginning', async () => {
  const open = vi.fn(() => Promise.resolve())
  // With its scheme the address has 207 characters, so the message must end after "mailto:" and
  // 113 letters.
  const url = `mailto:${'a'.repeat(200)}`
  await expect(openExternalSafe(url, { allow: WEB_ONLY, open })).rejects.toThrow(
    new Error(`openExternal отклонён (политика http: https:): ${url.slice(0, 120)}`),
  )
  expect(open).not.toHaveBeenCalled()
})

it.each([
  ['file:///app/index.html#/run?x=1', true],
  ['file:///app/index.html?lang=en', true],
  ['file:///legal', false],
  ['https://app/app/index.html', false],
  ['file://server/app/index.html', false],
  ['nonsense', false],
])('knows whether %s is its own page: %s', (url, isOwn) => {
  expect(isOwnRendererUrl(url, { indexUrl: 'file:///app/index.html' })).toBe(isOwn)
})
