import { expect, it } from 'vitest'
import { createSidecarTokenPush } from './sidecarToken'

const push = (error: Error) =>
  createSidecarTokenPush(
    () => ({ port: 4801, token: 'local' }),
    () => Promise.reject(error),
  )('jwt')

it('lets a sign-in go on when the sidecar hangs, but not when it can’t be reached', async () => {
  await expect(push(new DOMException('', 'TimeoutError'))).resolves.toBeUndefined()
  await expect(push(new TypeError('fetch failed'))).rejects.toThrow('fetch failed')
})
