import { chromium, type Page } from 'playwright-core'
import { createServer } from 'vite'
import { onTestFinished } from 'vitest'
import { findBrowser } from '../../../src/main/shell/findBrowser'

/** The gallery of components, for what only a real browser does: focus, layers, places. */
export async function openGallery(viewport = { width: 1280, height: 840 }): Promise<Page> {
  const server = await createServer({ logLevel: 'error', server: { port: 0, hmr: false } })
  onTestFinished(() => server.close())
  await server.listen()
  const browser = await chromium.launch({
    executablePath: findBrowser(process.env.ZELVORA_BROWSER) ?? undefined,
    chromiumSandbox: false,
  })
  onTestFinished(() => browser.close())
  const page = await browser.newPage({ viewport })
  // The server only now compiles the page. How long that may take is up to the test's own limit.
  await page.goto(`${server.resolvedUrls?.local[0]}gallery.html`, { timeout: 0 })
  await page.getByRole('heading', { level: 1 }).first().waitFor()
  return page
}
