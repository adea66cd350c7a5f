import { build } from 'vite'
import { ROOT } from './paths.mjs'

/** @type {Promise<string> | undefined} */
let code

/**
 * Puts a run store, the status of the server's run and a sign-in session of their own beside the application's into
 * its real window, with the real bridge. Answers a function that evaluates an expression there: `store`, `serverRun`,
 * `auth` and the store module's other exports have their names.
 * @param {import('playwright-core').Page} page
 */
export async function openStoreInWindow(page) {
  code ??= bundle()
  await page.evaluate(await code)
  /** @param {string} expression @returns {Promise<any>} */
  const inWindow = (expression) =>
    page.evaluate(`(({ store, auth, resetRunStore, serverRun }) => (${expression}))(storeInWindow)`)
  await inWindow('auth.initAuth()')
  return inWindow
}

async function bundle() {
  const result = await build({
    root: ROOT,
    logLevel: 'error',
    build: {
      write: false,
      rolldownOptions: { input: `${ROOT}/test/ui/storeInWindow.ts`, output: { format: 'iife' } },
    },
  })
  const { output } = /** @type {{ output: { type: string, code: string }[] }} */ (
    Array.isArray(result) ? result[0] : result
  )
  const chunk = output.find(({ type }) => type === 'chunk')
  if (!chunk) throw new Error('The store was not built.')
  return chunk.code
}
