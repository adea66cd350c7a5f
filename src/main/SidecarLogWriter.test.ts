/*
 * Runs the writer on real files, with a limit of 10 bytes to force the renaming, and on paths
 * where writing must fail.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { SidecarLogWriter } from './SidecarLogWriter'
import { temporaryFolder } from './testing/temporaryFolder'

it('makes its folder, counts what an earlier run wrote, and keeps one older generation', () => {
  const path = join(temporaryFolder(), 'logs', 'sidecar.log')
  new SidecarLogWriter(path, 10).write('12345')
  const log = new SidecarLogWriter(path, 10)
  log.write('12345')
  // The log holds exactly 10 bytes, which is still allowed. This letter takes two bytes in UTF-8,
  // and 12 is over the limit.
  log.write('я')
  expect(readFileSync(`${path}.old`, 'utf8')).toBe('1234512345я')
  // These 19 bytes exceed the limit alone, so they replace the older generation at once.
  log.write('ещё строка')
  log.write('next')
  expect(readFileSync(`${path}.old`, 'utf8')).toBe('ещё строка')
  expect(readFileSync(path, 'utf8')).toBe('next')
})

it('loses lines rather than failing, and recovers', () => {
  const folder = temporaryFolder()
  const blocked = join(folder, 'logs')
  // A file in the folder's place makes creating the folder fail.
  writeFileSync(blocked, '')
  const log = new SidecarLogWriter(join(blocked, 'sidecar.log'))
  log.write('lost')
  const other = join(folder, 'directory.log')
  mkdirSync(other)
  expect(() => new SidecarLogWriter(other).write('lost')).not.toThrow()
})
