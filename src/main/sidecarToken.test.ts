/*
 * Checks two rules with a stubbed `http`: only a timeout lets a token push resolve without an
 * answer, and the sign-out check restarts a sidecar that refuses to drop its token, unless
 * somebody is signed in by then.
 */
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
  ['has signed out', 200, false, 0],
  ['still has tasks', 409, false, 1],
  ['works for the next user', 409, true, 0],
])(
  'leaves no sidecar at work for a user who has signed out: it %s',
  async (_, status, signedIn, restarts) => {
    const restart = vi.fn()
    // The health request succeeds in each case, so `status` reaches only the DELETE. With
    // `signedIn` true the check returns before that, and the 409 is never seen.
    const answer = (address: unknown) =>
      Promise.resolve(new Response('', { status: String(address).endsWith('/health') ? 200 : status }))
    await createSignOutCheck({
      getInfo: () => ({ port: 4801, token: 'local' }),
      http: answer,
      isSignedIn: () => Promise.resolve(signedIn),
      restart,
    })()
    expect(restart).toHaveBeenCalledTimes(restarts)
  },
)
