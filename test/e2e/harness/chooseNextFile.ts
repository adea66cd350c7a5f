import type { Page } from 'playwright-core'

/**
 * Answers the page's next file dialog with this file. Playwright's own way would send the browser a copy, which lies
 * nowhere.
 */
export async function chooseNextFile(page: Page, file: string): Promise<void> {
  const session = await page.context().newCDPSession(page)
  await session.send('Page.enable')
  await session.send('Page.setInterceptFileChooserDialog', { enabled: true })
  session.once('Page.fileChooserOpened', ({ backendNodeId }) => {
    void session.send('DOM.setFileInputFiles', { files: [file], backendNodeId })
  })
}
