import { parseArgs } from 'node:util'
import { launchApp } from './lib/app.mjs'
import { build } from './lib/build.mjs'
import { settled } from './lib/settled.mjs'
import { ensurePackages, ensureTestBrowser, fail } from './lib/setup.mjs'

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    theme: { type: 'string', default: 'light' },
    lang: { type: 'string', default: 'ru' },
    width: { type: 'string', default: '1280' },
    height: { type: 'string', default: '840' },
    scenario: { type: 'string', default: 'default' },
    /** Captures the whole page, not only the visible part. */
    full: { type: 'boolean', default: false },
    /** Does not sign in. */
    'signed-out': { type: 'boolean', default: false },
    /** Clicks the element with this selector first. Can be given several times. */
    click: { type: 'string', multiple: true, default: [] },
  },
})
const [route, file] = positionals
if (!route || !file) {
  fail(
    'npm run shot -- ROUTE FILE.png [--theme dark] [--lang en] [--width 900] [--height 840] [--scenario NAME] [--full] [--signed-out] [--click SELECTOR]',
  )
}

ensurePackages()
ensureTestBrowser()
await build()
const app = await launchApp({
  scenario: values.scenario,
  theme: values.theme === 'dark' ? 'dark' : 'light',
  lang: values.lang === 'en' ? 'en' : 'ru',
  width: Number(values.width),
  height: Number(values.height),
  signedIn: !values['signed-out'],
  route,
  // Tasks make no progress, so the picture is always the same.
  env: { ZELVORA_SIDECAR_SPEED: '0' },
})
try {
  const { page } = app
  await settled(page)
  for (const selector of values.click) {
    await page.click(selector, { timeout: 3000 })
    await settled(page)
  }
  await page.screenshot({ path: file, fullPage: values.full })
  console.log(file)
} finally {
  await app.close()
}
