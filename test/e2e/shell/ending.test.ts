/*
 * Checks how the shell's process ends: by a quit that a listener first holds back, by SIGKILL and
 * by SIGTERM. Each test leaves its process in `host`, which the hook stops afterwards. A search of
 * the running command lines for the user data folder tells whether a browser is left.
 */
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { afterEach, expect, it } from 'vitest'
import { FakeHost, PAGE_FOLDER, until } from './startShell'

const PAGE = join(PAGE_FOLDER, 'index.html')

let host: FakeHost

afterEach(() => host.stop())

/**
 * `pgrep` exits with 0 only if a process matches.
 */
const browserRuns = () => spawnSync('pgrep', ['-f', `user-data-dir=${host.userData}`]).status === 0

it('quits once the host has finished, and leaves no browser behind', async () => {
  host = await FakeHost.start()
  await host.call('openWindow', PAGE)
  await host.call('answer', 'will-quit', 'hold')
  await host.call('quit')
  await host.heard('will-quit')
  await host.call('answer', 'will-quit', null)
  await host.call('quit')
  expect(await host.ended).toBe(0)
  expect(browserRuns()).toBe(false)
  // One for the quit that was held, one for the quit that went through.
  expect(host.count('will-quit')).toBe(2)
})

it('starts again at once after it was killed', async () => {
  const killed = await FakeHost.start()
  await killed.call('openWindow', PAGE)
  await killed.kill('SIGKILL')
  // Takes over the killed process's folder, so stopping `host` removes it too.
  host = await FakeHost.start({ userData: killed.userData })
  await host.call('openWindow', PAGE)
  await host.heard('ready-to-show')
})

it('asks nobody when a signal ends it', async () => {
  host = await FakeHost.start()
  await host.call('openWindow', PAGE)
  const page = await host.page()
  await page.evaluate('void (onbeforeunload = (event) => event.preventDefault())')
  await page.click('#own')
  // A process that the signal itself had ended would give null instead of 0.
  expect(await host.kill('SIGTERM')).toBe(0)
  expect(host.count('unload-refused')).toBe(0)
  await until(() => !browserRuns())
})
