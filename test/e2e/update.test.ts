/*
 * Runs a whole update with real processes: a package of the current version is installed in a
 * temporary folder, finds a newer package in a local feed, downloads it, and restarts from it. The
 * feed serves the folder that `makePackage` writes to, so building the second package is what
 * publishes it. The page's own `desktop` bridge reports the phase and starts the installation.
 */
import { mkdtempSync, readFileSync, readlinkSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { attach, removeFolder, until } from '../../scripts/lib/app.mjs'
import { installCopy, killProcessesOf, processesOf } from '../../scripts/lib/installedCopy.mjs'
import { makePackage } from '../../scripts/lib/package.mjs'
import { CLIENT_VERSION } from '../../src/version'

const NEXT_VERSION = '999.0.0'

/** Serves a folder as a release feed. */
async function serveFeed(folder: string): Promise<string> {
  const server = createServer((request, response) =>
    response.end(readFileSync(join(folder, request.url ?? ''))),
  )
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void server.close())
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}/updates.json`
}

it('an installed copy updates itself, and starts again as the new version', { timeout: 60_000 }, async () => {
  const folder = mkdtempSync(join(tmpdir(), 'zelvora-update-'))
  // Registered before anything starts, so it also cleans up after a failure. Processes end first,
  // as they run from this folder.
  onTestFinished(() => {
    killProcessesOf(folder)
    return removeFolder(folder)
  })
  const outDir = join(folder, 'feed')
  const feedUrl = await serveFeed(outDir)

  const { archive } = makePackage({ version: CLIENT_VERSION, feedUrl, outDir })
  const { root, userData, start } = installCopy({ archive, folder })
  makePackage({ version: NEXT_VERSION, feedUrl, outDir })

  const first = start()
  // Listens before the installation is asked for, so that the exit can't be missed.
  const firstEnd = new Promise((resolve) => first.once('exit', resolve))

  const phase = (page: Awaited<ReturnType<typeof attach>>['page']) =>
    page.evaluate<string>('desktop.getUpdateStatus().then(({ phase }) => phase)')
  const before = await attach(userData)
  await until(async () => (await phase(before.page)) === 'downloaded', 'the download')
  expect(readlinkSync(join(root, 'current'))).toBe(`versions/${CLIENT_VERSION}`)

  // `void` keeps `evaluate` from waiting for a promise of a page that is about to close.
  await before.page.evaluate('void desktop.installUpdate()')
  await firstEnd
  // Chromium writes its debugging port here. The first run's file would point to a port that is
  // gone.
  rmSync(join(userData, 'chromium', 'DevToolsActivePort'), { force: true })
  const after = await attach(userData)
  expect(processesOf(join(root, 'versions', NEXT_VERSION, 'main'))).toHaveLength(1)
  await until(async () => (await phase(after.page)) === 'idle', 'the check for a newer version')

  const isServed = () => after.page.evaluate<boolean>('desktop.getSidecar().then(() => true, () => false)')
  await until(isServed, 'the sidecar that ships with the copy')

  await after.page.close()
  await until(() => processesOf(root).length === 0, 'the end of all that was started')
})
