import { build } from 'vite'
import { ROOT } from './paths.mjs'

/** @type {Promise<string> | undefined} */
let code

/**
 * Creates a second run store, server-run status and sign-in session in the application's real window, connected to
 * the real bridge. Returns a function that evaluates an expression in the window, where they are available as
 * `store`, `serverRun` and `auth`, together with the other exports of the store module.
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
      rolldownOptions: {
        input: `${ROOT}/test/ui/storeInWindow.ts`,
        output: { format: 'iife', codeSplitting: false },
      },
    },
  })
  const { output } = /** @type {{ output: { type: string, code: string }[] }} */ (
    Array.isArray(result) ? result[0] : result
  )
  const chunk = output.find(({ type }) => type === 'chunk')
  if (!chunk) throw new Error('The store was not built.')
  return chunk.code
}
