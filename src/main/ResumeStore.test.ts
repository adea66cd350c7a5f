/*
 * Runs the store on real files in a temporary folder and checks both what it returns and the exact
 * state of the file on disk. One test follows pointers through setting and clearing, the other
 * starts from content that the store can't use.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { ResumeStore } from './ResumeStore'
import { temporaryFolder } from './testing/temporaryFolder'

function setUp() {
  const folder = temporaryFolder()
  const file = join(folder, 'resume.json')
  return { folder, file, store: new ResumeStore(file) }
}

it('keeps a pointer for each account, and no file without any', () => {
  const { folder, file, store } = setUp()
  const path = join(folder, 'cv.pdf')
  writeFileSync(path, '')
  store.set('1', { path, name: 'cv.pdf' })
  // Ids are compared as text, so `02` is an account of its own and `2` stays unknown.
  store.set('02', { path: '/gone.pdf', name: 'gone.pdf' })
  // `x` isn't made of digits, so nothing is written; the list of keys below would show it
  // otherwise.
  store.set('x', { path, name: 'cv.pdf' })
  expect(store.getStatus('1')).toEqual({ path, name: 'cv.pdf', exists: true })
  expect(store.getStatus('02')).toEqual({ path: '/gone.pdf', name: 'gone.pdf', exists: false })
  expect(store.getStatus('2')).toBeNull()
  store.clear('1')
  expect(Object.keys(store.readAll()?.refs ?? {})).toEqual(['02'])
  store.clear('02')
  expect(existsSync(file)).toBe(false)
})

it.each([
  ['broken', '{"version":2,'],
  ['of the earlier form', '{"path":"/cv.pdf","name":"cv.pdf"}'],
  [
    'with wrong entries only',
    '{"version":2,"refs":{"me":{"path":"/a","name":"a"},"1":{"path":"","name":""}}}',
  ],
])('holds no pointer in a file that is %s, and replaces it', (_what, content) => {
  const { file, store } = setUp()
  writeFileSync(file, content)
  expect(store.get('1')).toBeNull()
  // Nothing usable was read, so the new file holds this one entry alone.
  store.set('7', { path: '/cv.pdf', name: 'cv.pdf' })
  expect(readFileSync(file, 'utf8')).toBe('{"version":2,"refs":{"7":{"path":"/cv.pdf","name":"cv.pdf"}}}')
})
