import { spawn } from 'node:child_process'
import { mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir, hostname, tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { prepareProfile, profileFolder } from './browserProfile'

let profile: string

beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), 'zelvora-profile-'))
})

afterEach(() => rmSync(profile, { recursive: true }))

it.each([
  [
    'leaves the lock of a dead browser to the next one',
    `${hostname()}-4194305`,
    ['Default', 'SingletonLock'],
  ],
  ['removes the lock of a computer that has been renamed', 'old-name-1', ['Default']],
])('%s', async (_, holder, left) => {
  symlinkSync(holder, join(profile, 'SingletonLock'))
  await prepareProfile(profile)
  expect(readdirSync(profile).sort()).toEqual(left)
})

it('waits for a browser that still writes, although it has given up its lock', async () => {
  spawn('sh', ['-c', 'sleep 0.3; touch written', `--user-data-dir=${profile}`], { cwd: profile })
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
