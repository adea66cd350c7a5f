import { expect, it } from 'vitest'
import { NEIGHBOURS, textsBelow, WINDOW } from '../../scripts/lib/interfaceTexts.mjs'
import { settled } from '../../scripts/lib/settled.mjs'
import { shownTexts } from '../../scripts/lib/shownTexts.mjs'
import { openApp } from './harness/openApp'

/** These pages show nothing that users or employers have written, so all their text is ours. */
const WITHOUT_DATA = ['/achievements', '/account/automation', '/checklist', '/skill-tests', '/linkedin-audit']

/** Texts of the window that don't also occur in the data of the local service and sidecar. */
function ownTexts(): Set<string> {
  const texts = new Set<string>()
  for (const { key, translated } of textsBelow(WINDOW)) {
    if (translated) texts.add(key.replace(/^[a-z-]+::/, ''))
  }
  for (const { key } of textsBelow(NEIGHBOURS)) texts.delete(key)
  return texts
}

it('shows no Russian text of its own in an English window', { timeout: 180_000 }, async () => {
  const { page } = await openApp({ lang: 'en' })
  const own = ownTexts()
  const russian = new Set<string>()
  // Visits every page that links lead to, and one that has none while Telegram is linked. The list grows during the loop.
  const pages = new Set(['#/', '#/link-telegram'])
  for (const address of pages) {
    await page.evaluate(`location.hash = ${JSON.stringify(address)}`)
    await settled(page)
    const { texts, links } = await shownTexts(page)
    const isAllOurs = WITHOUT_DATA.includes(address.slice(1))
    for (const text of texts) {
      if (own.has(text) || (isAllOurs && /[а-яё]/i.test(text))) russian.add(`${address}: ${text}`)
    }
    for (const link of links) pages.add(link.replace(/\?.*/, ''))
  }
  for (const path of WITHOUT_DATA) expect(pages).toContain(`#${path}`)
  expect([...russian]).toEqual([])
})
