/*
 * Tests `VerifiedAccountOwner` on top of a real `TokenStore` in a temporary folder, with a lookup
 * table in place of the server. A token passed to `setToken` goes through the validator before it
 * reaches the store, so the tests check both what was asked and what was stored. The last two
 * blocks need no store: they test how an account id is read from an answer, and when the validator
 * repeats a request.
 */
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { deferred } from './testing/deferred'
import { FakeSecrets } from './testing/FakeSecrets'
import { temporaryFolder } from './testing/temporaryFolder'
import { accountIdFromAuthMe, createTokenOwnerValidator } from './tokenOwner'
import { TokenStore } from './TokenStore'
import { VerifiedAccountOwner } from './VerifiedAccountOwner'

const OWNERS: Record<string, string> = { 'jwt-a': '1', 'jwt-b': '2' }

function setUp() {
  const path = join(temporaryFolder(), 'jwt.enc')
  const store = new TokenStore({ path, encryption: new FakeSecrets(), onInsecureFallback: () => {} })
  // A token missing from the table gives null, which is how the validator says that it could not
  // confirm the owner.
  const validate = vi.fn((token: string) => Promise.resolve(OWNERS[token] ?? null))
  return { store, validate, owner: new VerifiedAccountOwner(validate, store) }
}

it('stores a confirmed token, and asks the server about it only once', async () => {
  const { store, validate, owner } = setUp()
  await owner.setToken('jwt-a')
  expect(await owner.owner()).toBe('1')
  // A second instance shares the store but not the remembered account, as after a restart. Its
  // first `owner()` asks the server and its second is answered from memory. With the call made by
  // `setToken`, that makes two.
  const later = new VerifiedAccountOwner(validate, store)
  expect([await later.owner(), await later.owner()]).toEqual(['1', '1'])
  expect(validate).toHaveBeenCalledTimes(2)
})

it.each([
  ['', 'Недопустимый токен авторизации'],
  [42, 'Недопустимый токен авторизации'],
  ['jwt-unknown', 'Не удалось подтвердить токен авторизации'],
])('refuses the token %j', async (token, message) => {
  // The first two tokens fail the type check before anything is asked. `jwt-unknown` gets as far
  // as the validator and fails on its null answer, still ahead of `store.set`.
  const { store, owner } = setUp()
  await expect(owner.setToken(token)).rejects.toThrow(message)
  expect(await store.get()).toBeNull()
})

it('replaces only the token that the caller expects', async () => {
  const { store, validate, owner } = setUp()
  await owner.setToken('jwt-a', null)
  validate.mockClear()
  // The store now holds `jwt-a`, so expecting null fails in the first comparison, before the new
  // token is sent to the validator.
  await expect(owner.setToken('jwt-b', null)).rejects.toThrow('auth_session_changed')
  expect(validate).not.toHaveBeenCalled()
  await owner.setToken('jwt-b', 'jwt-a')
  expect(await store.get()).toBe('jwt-b')
})

it('lets a sign-out win over a sign-in that still waits for the server', async () => {
  const { store, validate, owner } = setUp()
  const answer = deferred<string>()
  validate.mockReturnValueOnce(answer.promise)
  const signIn = owner.setToken('jwt-a')
  // `setToken` reaches the validator only after an `await`. Waiting here makes sure that the
  // request is pending when the sign-out comes.
  await vi.waitFor(() => expect(validate).toHaveBeenCalled())
  await owner.clearToken()
  // The server does confirm the token, but `clearToken` has raised the mutation count from 1 to 2.
  // The check after `validate` therefore throws, and nothing is written.
  answer.resolve('1')
  await expect(signIn).rejects.toThrow('auth_session_changed')
  expect(await store.get()).toBeNull()
})

it('tells a signed-out user from one whose token cannot be confirmed now', async () => {
  const { store, owner } = setUp()
  expect(await owner.confirmedOwner()).toBeNull()
  // Writing to the store directly skips the confirmation, which leaves a token there that the
  // validator answers with null.
  await store.set('jwt-unknown')
  expect(await owner.owner()).toBeNull()
  await expect(owner.confirmedOwner()).rejects.toThrow('Не удалось подтвердить токен авторизации')
})

// The id must be a positive whole number that a double holds exactly: 2 ** 53 is one more than
// `Number.MAX_SAFE_INTEGER`.
it.each([
  [{ user_id: 7 }, '7'],
  [{ user_id: '7' }, null],
  [{ user_id: 0 }, null],
  [{ user_id: -7 }, null],
  [{ user_id: 1.5 }, null],
  [{ user_id: 2 ** 53 }, null],
  [null, null],
])('reads the account of %j as %s', (answer, id) => {
  expect(accountIdFromAuthMe(answer)).toBe(id)
})

it('asks again after silence, and not after a refusal', async () => {
  const pauses: number[] = []
  // Records each pause and resolves at once, so the test doesn't spend the 1.1 seconds.
  const sleep = (ms: number) => Promise.resolve(pauses.push(ms))
  const http = vi.fn<typeof fetch>()
  const validate = createTokenOwnerValidator('https://service.example/any/path', http, { sleep })

  http.mockRejectedValue(new Error('offline'))
  expect(await validate('jwt-a')).toBeNull()
  expect(pauses).toEqual([300, 800])

  // `mockReset` also drops the recorded calls, so the count below covers the refused request
  // alone.
  http.mockReset().mockResolvedValue(Response.json({ detail: 'expired' }, { status: 401 }))
  expect(await validate('jwt-a')).toBeNull()
  expect(http).toHaveBeenCalledOnce()
  const [url, init] = http.mock.lastCall ?? []
  // Of the configured address only the origin is kept; `/any/path` is replaced.
  expect(url).toEqual(new URL('https://service.example/api/auth/me'))
  // With `redirect: 'error'`, fetch fails on a redirect instead of following it.
  expect(init).toMatchObject({ redirect: 'error', headers: { Authorization: 'Bearer jwt-a' } })
})
