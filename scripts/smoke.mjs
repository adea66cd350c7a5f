/*
 * Tries the packed application in a new temporary folder. It passes only if a level 1 heading
 * appears and closing the page then ends the processes of the copy.
 */
import { mkdtempSync, readdirSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { attach, removeFolder, until } from './lib/app.mjs'
import { installCopy, killProcessesOf, processesOf } from './lib/installedCopy.mjs'
import { ROOT } from './lib/paths.mjs'

// Installs the package that `npm run package` has made, starts it once and waits for its window.
const made = `${ROOT}/dist/package`
const archive = readdirSync(made).find((name) => name.endsWith('.tar.gz'))
if (!archive) throw new Error('There is no package: run `npm run package` first.')

const folder = mkdtempSync(join(tmpdir(), 'zelvora-smoke-'))
try {
  const copy = installCopy({ archive: join(made, archive), folder })
  copy.start()
  const { page } = await attach(copy.userData)
  await page.getByRole('heading', { level: 1 }).waitFor()
  await page.close()
  // Has to come before the cleanup, which would kill leftover processes and so hide that they
  // didn't end by themselves.
  await until(() => processesOf(copy.root).length === 0, 'the end of all that was started')
  console.log(`${archive} installs and starts.`)
} finally {
  // Takes `folder` because `copy` doesn't exist in this block.
  killProcessesOf(folder)
  await removeFolder(folder)
}
