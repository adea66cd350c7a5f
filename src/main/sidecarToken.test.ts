import { expect, it, vi } from 'vitest'
import { createSidecarTokenPush, createSignOutCheck } from './sidecarToken'

const push = (error: Error) =>
  createSidecarTokenPush(
    () => ({ port: 4801, token: 'local' }),
    () => Promise.reject(error),
  )('jwt')

it('lets a sign-in go on when the sidecar hangs, but not when it can’t be reached', async () => {
  await expect(push(new DOMException('', 'TimeoutError'))).resolves.toBeUndefined()
  await expect(push(new TypeError('fetch failed'))).rejects.toThrow('fetch failed')
})

it.each([
  ['has signed out', () => Promise.resolve(new Response()), 0],
  ['still has tasks', () => Promise.resolve(new Response('', { status: 409 })), 1],
  ['hangs', () => Promise.reject(new DOMException('', 'TimeoutError')), 1],
])('leaves no sidecar at work for a user who has signed out: it %s', async (_, http, restarts) => {
  const restart = vi.fn()
  await createSignOutCheck(() => ({ port: 4801, token: 'local' }), http, restart)()
  expect(restart).toHaveBeenCalledTimes(restarts)
})
