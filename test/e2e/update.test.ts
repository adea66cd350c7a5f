import { execFileSync, spawn } from 'node:child_process'
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { attach, until } from '../../scripts/lib/app.mjs'
import { makePackage } from '../../scripts/lib/package.mjs'
import { ensureBrowser } from '../../scripts/lib/setup.mjs'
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

/** The running programs that were started from a folder. */
function processesOf(folder: string): number[] {
  return readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .filter((pid) => {
      try {
        return readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes(folder)
      } catch {
        return false
      }
    })
    .map(Number)
}

it('an installed copy updates itself, and starts again as the new version', { timeout: 60_000 }, async () => {
  const folder = mkdtempSync(join(tmpdir(), 'zelvora-update-'))
  onTestFinished(() => {
    for (const pid of processesOf(folder)) {
      try {
        process.kill(pid, 'SIGKILL')
      } catch {
        // it ended by itself just now
      }
    }
    rmSync(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 })
  })
  const [outDir, root, home] = ['feed', 'app', 'home'].map((name) => join(folder, name)) as [
    string,
    string,
    string,
  ]
  mkdirSync(home)
  const feedUrl = await serveFeed(outDir)

  const { archive } = makePackage({ version: CLIENT_VERSION, feedUrl, outDir })
  execFileSync('tar', ['-xzf', archive, '-C', folder])
  execFileSync(join(folder, `zelvora-${CLIENT_VERSION}`, 'install.sh'), [root])
  makePackage({ version: NEXT_VERSION, feedUrl, outDir })

  // An installed copy takes no switches, so the browser itself is one that shows nothing and lets itself be driven.
  const browser = join(folder, 'browser')
  const headless = `exec ${ensureBrowser()} --headless=new --remote-debugging-port=0 "$@"`
  writeFileSync(browser, `#!/bin/sh\n${headless}\n`, { mode: 0o755 })
  const env = { PATH: process.env.PATH, HOME: home, ZELVORA_BROWSER: browser, ZELVORA_SIDECAR: '/ignored' }
  const first = spawn(join(root, 'current', 'zelvora'), { env, stdio: 'ignore' })
  const firstEnd = new Promise((resolve) => first.once('exit', resolve))

  const userData = join(home, '.config', 'zelvora')
  const phase = (page: Awaited<ReturnType<typeof attach>>['page']) =>
    page.evaluate<string>('desktop.getUpdateStatus().then(({ phase }) => phase)')
  const before = await attach(userData)
  await until(async () => (await phase(before.page)) === 'downloaded', 'the download')
  expect(readlinkSync(join(root, 'current'))).toBe(`versions/${CLIENT_VERSION}`)

  await before.page.evaluate('void desktop.installUpdate()')
  await firstEnd
  rmSync(join(userData, 'chromium', 'DevToolsActivePort'), { force: true })
  const after = await attach(userData)
  expect(processesOf(join(root, 'versions', NEXT_VERSION, 'main'))).toHaveLength(1)
  await until(async () => (await phase(after.page)) === 'idle', 'the check for a newer version')

  const isServed = () => after.page.evaluate<boolean>('desktop.getSidecar().then(() => true, () => false)')
  await until(isServed, 'the sidecar that ships with the copy')

  await after.page.close()
  await until(() => processesOf(root).length === 0, 'the end of all that was started')
})
