import type { Page } from 'playwright-core'

/**
 * Chooses this file in the page's next file dialog. Playwright's own method would pass a copy, which has no path on the
 * disk.
 */
export async function chooseNextFile(page: Page, file: string): Promise<void> {
  const session = await page.context().newCDPSession(page)
  await session.send('Page.enable')
  await session.send('Page.setInterceptFileChooserDialog', { enabled: true })
  session.once('Page.fileChooserOpened', ({ backendNodeId }) => {
    void session.send('DOM.setFileInputFiles', { files: [file], backendNodeId })
  })
}
