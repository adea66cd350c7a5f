import { setTimeout as sleep } from 'node:timers/promises'

/**
 * Waits until the page has finished loading: no skeletons are left and nothing has changed for a moment.
 * @param {import('playwright-core').Page} page
 */
export async function settled(page) {
  await page.waitForLoadState('load')
  await page.evaluate(() => document.fonts.ready)
  let before = ''
  for (let quiet = 0, tries = 0; quiet < 3 && tries < 40; tries++) {
    await sleep(60)
    const now = await page.evaluate(() => document.getElementById('app')?.innerHTML ?? '')
    const busy = now.length < 50 || now.includes('aria-busy="true"')
    quiet = !busy && now === before ? quiet + 1 : 0
    before = now
  }
}
