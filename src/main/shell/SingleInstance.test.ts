/*
 * Checks the lock with real sockets in a temporary folder, new for each test: of several starts
 * one wins, and the others hand over their arguments.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { SingleInstance } from './SingleInstance'

let folder: string
let instances: SingleInstance[]
let heard: string[][]

const start = (...argv: string[]) => {
  const instance = new SingleInstance(folder, (args) => heard.push(args))
  instances.push(instance)
  return instance.request(argv)
}

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'zelvora-instance-'))
  instances = []
  heard = []
})

afterEach(() => {
  for (const instance of instances) instance.release()
  rmSync(folder, { recursive: true })
})

it('lets one of several simultaneous starts run, and gives it the others’ arguments', async () => {
  const results = await Promise.all(['a', 'b', 'c', 'd', 'e'].map((name) => start(name)))
  expect(results.filter(Boolean)).toHaveLength(1)
  expect(heard).toHaveLength(4)
})

it('takes over from an instance that died, and after one that let go', async () => {
  // A killed process leaves its socket behind.
  const script = `net.createServer().listen('${folder}/instance.7', () => process.kill(process.pid, 'SIGKILL'))`
  // Returns only once the child is dead, so nothing listens on `instance.7` any more and
  // connections to it are refused.
  spawnSync(process.execPath, ['-e', script])
  expect(existsSync(join(folder, 'instance.7'))).toBe(true)
  const results = await Promise.all(['a', 'b', 'c'].map((name) => start(name)))
  expect(results.filter(Boolean)).toHaveLength(1)
  // The winner took 7 + 1 and deleted the lower number. The drafts of all three starts are gone
  // too.
  expect(readdirSync(folder)).toEqual(['instance.8'])
  for (const instance of instances) instance.release()
  // Nobody answers on `instance.8` after the release, so this start finds no one to hand over to
  // and gets a lock itself.
  expect(await start('later')).toBe(true)
})
