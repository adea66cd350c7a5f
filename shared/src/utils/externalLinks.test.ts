/*
 * Checks which addresses may be opened outside the window. The table puts each one through both
 * the reason and the `href` helper, so the two can't drift apart. The other test replaces
 * `window.open` and `console.warn` and compares their complete calls, so an unexpected opening or
 * log line fails it.
 */
import { expect, it, vi } from 'vitest'
import { externalUrlRejectionReason, handleLinkClick, openLink, safeExternalUrl } from './externalLinks'

// The first reason that applies wins: the broken `javascript:` address is reported for its line
// break, not for its scheme.
it.each([
  ['https://hh.ru/search?text=vue js', undefined],
  ['HTTPS://пример.рф/вакансия', undefined],
  [null, 'empty'],
  ['  ', 'empty'],
  ['java\nscript:alert(1)', 'control_chars'],
  [' https://hh.ru', 'untrimmed'],
  ['https://hh.ru\u00A0', 'untrimmed'],
  ['hh.ru/vacancy', 'unparsable'],
  ['https://', 'unparsable'],
  ['javascript:alert(1)', 'scheme:javascript:'],
  ['mailto:hr@example.com', 'scheme:mailto:'],
  ['https://hh.ru@evil.example/', 'credentials'],
])('judges %j: %s', (url, reason) => {
  expect(externalUrlRejectionReason(url)).toBe(reason)
  expect(safeExternalUrl(url)).toBe(reason ? undefined : url)
})

it('opens allowed links outside the window and logs refusals without the address', () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  expect(openLink('https://hh.ru/vacancy/1')).toBe(true)
  expect(open.mock.calls).toEqual([['https://hh.ru/vacancy/1', '_blank', 'noopener,noreferrer']])

  // Unless the event is cancelable, `preventDefault` has no effect and `defaultPrevented` stays
  // false.
  const click = new Event('click', { cancelable: true })
  handleLinkClick(click, 'https://hh.ru')
  expect(click.defaultPrevented).toBe(false)
  handleLinkClick(click, 'file:///etc/passwd')
  expect(click.defaultPrevented).toBe(true)
  expect(open).toHaveBeenCalledOnce()
  expect(warn.mock.calls).toEqual([
    ['[security] внешняя ссылка отклонена (scheme:file:), политика http: https:'],
  ])
})
