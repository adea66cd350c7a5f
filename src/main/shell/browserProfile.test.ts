/*
 * Runs the profile functions against a fresh temporary folder, with real links and real `sh`
 * processes in the part of the browser. Such a process counts as the profile's browser because
 * `--user-data-dir=` with that folder stands in its command line, which is looked up under
 * `/proc`; the shell itself makes no use of that argument.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir, hostname, tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { prepareProfile, profileFolder, removeDeadLock } from './browserProfile'

let profile: string

beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), 'zelvora-profile-'))
})

afterEach(() => rmSync(profile, { recursive: true }))

it.each([
  // The next browser would kill the process that has its number now.
  ['removes the lock of a dead browser', `${hostname()}-${process.pid}`],
  ['removes the lock of a computer that has been renamed', 'old-name-1'],
])('%s', async (_, holder) => {
  // The lock is the text of the link, so its target need not exist. In the first case the id
  // belongs to this live test process, whose command line doesn't name the profile.
  symlinkSync(holder, join(profile, 'SingletonLock'))
  await prepareProfile(profile)
  expect(readdirSync(profile)).toEqual(['Default'])
})

it('keeps the lock of a browser that is running', async () => {
  symlinkSync(`${hostname()}-${process.pid}`, join(profile, 'SingletonLock'))
  const browser = spawn('sh', ['-c', 'read line', `--user-data-dir=${profile}`])
  // `prepareProfile` would wait here until the shell ends, and `read line` keeps that from
  // happening before its input is closed.
  removeDeadLock(profile)
  expect(readdirSync(profile)).toEqual(['SingletonLock'])
  browser.stdin.end()
  await once(browser, 'exit')
})

it('waits for a browser that still writes, although it has given up its lock', async () => {
  spawn('sh', ['-c', 'sleep 0.3; touch written', `--user-data-dir=${profile}`], { cwd: profile })
  // No lock exists here. Only the search for the process can delay the return past the 0.3 seconds
  // after which `written` appears.
  await prepareProfile(profile)
  expect(readdirSync(profile)).toContain('written')
})

it('sets the browser up once, and keeps what it stores later', async () => {
  await prepareProfile(profile)
  const preferences = join(profile, 'Default', 'Preferences')
  expect(JSON.parse(readFileSync(preferences, 'utf8'))).toMatchObject({ translate: { enabled: false } })
  writeFileSync(preferences, '{}')
  await prepareProfile(profile)
  expect(readFileSync(preferences, 'utf8')).toBe('{}')
})

it.each([
  ['/usr/bin/chromium', '/data/zelvora/chromium'],
  ['/snap/bin/chromium', join(homedir(), 'snap/chromium/common/zelvora/chromium')],
])('keeps the data of %s where that browser can write', (executable, folder) => {
  expect(profileFolder(executable, '/data/zelvora', 'chromium')).toBe(folder)
})
