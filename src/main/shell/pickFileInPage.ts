import type { PageSession } from './PageSession'
import type { FilePickerOptions } from './types'

interface FileInput {
  type: string
  accept: string
  files: unknown[]
  click(): void
  addEventListener(name: 'change' | 'cancel', listener: () => void): void
}
declare const document: { createElement(tag: 'input'): FileInput }

/** Resolves to the chosen file, or to null if the user cancels. Runs in the page, as source text. */
function chooseFile(accept: string): Promise<unknown> {
  return new Promise((resolve) => {
    const input = document.createElement('input')
    input.type = 'file'
    input.accept = accept
    input.addEventListener('change', () => resolve(input.files[0] ?? null))
    input.addEventListener('cancel', () => resolve(null))
    input.click()
  })
}

/** Opens the browser's own file dialog. The page's scripts don't notice it and never see the file's path. */
export async function pickFileInPage(
  session: PageSession,
  options: FilePickerOptions,
): Promise<string | null> {
  const { executionContextId } = await session.send('Page.createIsolatedWorld', { frameId: session.targetId })
  const accept = options.extensions.map((extension) => `.${extension}`).join(',')
  const { result } = await session.send('Runtime.evaluate', {
    expression: `(${chooseFile.toString()})(${JSON.stringify(accept)})`,
    contextId: executionContextId,
    awaitPromise: true,
    userGesture: true,
  })
  if (!result.objectId) return null
  const { path } = await session.send('DOM.getFileInfo', { objectId: result.objectId })
  if (!path) throw new Error('The browser does not tell where the file lies')
  return path
}
