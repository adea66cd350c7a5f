/*
 * Checks a store that keeps one token in a file, using a fake encryption that a test can switch
 * off. Reading the file directly shows what reaches the disk, and a second store on the same path
 * shows what a restart would find.
 */
import { existsSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { FakeSecrets } from './testing/FakeSecrets'
import { temporaryFolder } from './testing/temporaryFolder'
import { TokenStore } from './TokenStore'

function setUp() {
  const path = join(temporaryFolder(), 'jwt.enc')
  const encryption = new FakeSecrets()
  const onInsecureFallback = vi.fn()
  // Each call gives a new store on the same path and encryption, so nothing held in memory carries
  // over.
  const open = () => new TokenStore({ path, encryption, onInsecureFallback })
  return { path, encryption, onInsecureFallback, open, store: open() }
}

it('keeps the token over a restart, encrypted and for its owner alone', async () => {
  const { path, open, store } = setUp()
  await store.set('jwt-1')
  expect(await open().get()).toBe('jwt-1')
  // Latin-1 maps every byte to one character, so binary content can be searched for the token.
  expect(readFileSync(path, 'latin1')).not.toContain('jwt-1')
  // The mask drops the file type and keeps the permission bits.
  expect(statSync(path).mode & 0o777).toBe(0o600)
  expect(existsSync(`${path}.tmp`)).toBe(false)
  await store.clear()
  expect(await store.get()).toBeNull()
})

it('keeps the token for the session only when the system encrypts nothing', async () => {
  const { path, encryption, onInsecureFallback, open, store } = setUp()
  await store.set('jwt-old')
  encryption.available = false
  await store.set('jwt-new')
  expect(await store.get()).toBe('jwt-new')
  expect(store.lasts).toBe(false)
  expect(onInsecureFallback).toHaveBeenCalledOnce()
  // The file with `jwt-old` has to go as well, or the next start would return an outdated token.
  expect(existsSync(path)).toBe(false)
  expect(await open().get()).toBeNull()
})

it('encrypts a token that it finds in the clear', async () => {
  const { path, encryption, store } = setUp()
  writeFileSync(path, 'PLAIN:jwt-1')
  encryption.available = false
  expect(await store.get()).toBe('jwt-1')
  // From here on encryption works, and the next read is expected to rewrite the file.
  encryption.available = true
  expect(await store.get()).toBe('jwt-1')
  expect(readFileSync(path, 'latin1')).not.toContain('jwt-1')
  expect(await store.get()).toBe('jwt-1')
})

it('leaves a file alone that it cannot decrypt', async () => {
  const { path, store } = setUp()
  writeFileSync(path, 'made elsewhere')
  expect(await store.get()).toBeNull()
  expect(readFileSync(path, 'utf8')).toBe('made elsewhere')
})

it('changes nothing when the last check fails, and goes on working', async () => {
  const { store } = setUp()
  await store.set('jwt-1')
  const refuse = () => {
    throw new Error('too late')
  }
  const refused = store.set('jwt-2', refuse)
  // Begins before the refused `set` has settled, and must still get the earlier token.
  const read = store.get()
  await expect(refused).rejects.toThrow('too late')
  expect(await read).toBe('jwt-1')
})
