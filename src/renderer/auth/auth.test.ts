/*
 * Tests how the window's token keeps in step with the copies of the sidecar and the host, against
 * a fake sidecar that plays both. Each test starts signed in as account 42 with the same token
 * everywhere, then changes `sidecar.jwt` or `sidecar.hostToken` to make the copies differ. The
 * session is module state that outlives a test, so `initAuth` has to run again before each one,
 * after the new fake is in place.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { SidecarClient } from '@/lib/SidecarClient'
import { createApi } from '@shared/api'
import { HUNG } from '../../../test/ui/fakeService'
import { fakeSidecar, jwtOf, refusal } from '../../../test/ui/fakeSidecar'
import {
  AUTH_REQUIRED_EVENT,
  getAuthenticatedAccountId,
  getAuthHeader,
  handleUnauthorized,
  initAuth,
  isAuthenticated,
  logout,
  restoreAuthOnStartup,
  setSignOutReset,
  syncSidecarAuth,
} from '.'

const OLD = jwtOf('42')
/**
 * Same account as `OLD` but a different token, which is what a renewal looks like to the window.
 */
const RENEWED = jwtOf('42', 'renewed')
const asked = vi.fn()
let sidecar: ReturnType<typeof fakeSidecar>

const sync = (restore?: boolean) => syncSidecarAuth(new SidecarClient(sidecar.info), restore)

beforeEach(async () => {
  sidecar = fakeSidecar(OLD)
  await initAuth()
  window.addEventListener(AUTH_REQUIRED_EVENT, asked)
})
afterEach(() => {
  window.removeEventListener(AUTH_REQUIRED_EVENT, asked)
  asked.mockReset()
  vi.useRealTimers()
})

it('stays signed in when a renewal meets several 401s, a late one among them', async () => {
  sidecar.jwt = RENEWED
  await Promise.all([1, 2].map(() => handleUnauthorized('', `Bearer ${OLD}`)))
  expect(getAuthHeader()).toBe(`Bearer ${RENEWED}`)
  expect(sidecar.hostToken).toBe(RENEWED)
  // This 401 belongs to a token the window no longer uses, so it is ignored without another sync.
  // The count of one refresh below depends on that.
  await handleUnauthorized('', `Bearer ${OLD}`)
  expect(sidecar.sent('POST /auth/refresh')).toHaveLength(1)
  expect([isAuthenticated(), asked.mock.calls.length]).toEqual([true, 0])
})

it('asks for a sign-in, once, when nobody has a newer token', async () => {
  // The sidecar holds the same token as the window, so the sync brings nothing new and the session
  // ends. The second call finds `requiresLogin` set and doesn't announce it again.
  await Promise.all([1, 2].map(() => handleUnauthorized('', `Bearer ${OLD}`)))
  expect([isAuthenticated(), getAuthHeader(), asked.mock.calls.length]).toEqual([false, '', 1])
  // Data kept for the account still has its owner.
  expect(getAuthenticatedAccountId()).toBe('42')
})

it('catches up with a host that was quicker to take a new token', async () => {
  sidecar.jwt = RENEWED
  // The host refuses the renewed token because its own is no longer the one the window expects.
  // The window then adopts the host's token, as it is for the same account.
  sidecar.hostToken = jwtOf('42', 'newest')
  await sync()
  expect(getAuthHeader()).toBe(`Bearer ${jwtOf('42', 'newest')}`)

  sidecar.jwt = RENEWED
  // Here the host's token is for account 7, so it is not adopted and the error reaches the caller.
  sidecar.hostToken = jwtOf('7')
  await expect(sync()).rejects.toThrow('auth_session_changed')
  expect(getAuthenticatedAccountId()).toBe('42')
})

it.each([
  ['a sidecar without a token gets the window’s', null, true, { held: OLD, signedIn: true }],
  ['so does one with another account’s', jwtOf('7'), true, { held: OLD, signedIn: true }],
  ['later, a lost token needs a new sign-in', null, false, { held: null, signedIn: false }],
])('%s', async (_, held, restore, expected) => {
  sidecar.jwt = held
  await sync(restore)
  expect({ held: sidecar.jwt, signedIn: isAuthenticated() }).toEqual(expected)
})

it('needs a new sign-in when the sidecar rejects the window’s token', async () => {
  sidecar.jwt = null
  sidecar.on['POST /auth/token'] = () => refusal(401, 'invalid_token')
  // Ending the session changes neither the token nor the generation, so the sync still counts as
  // current and its error isn't swallowed.
  await expect(sync(true)).rejects.toMatchObject({ status: 401 })
  expect(isAuthenticated()).toBe(false)
})

it('drops the outcome of a sync that a new sign-in has overtaken', async () => {
  sidecar.jwt = RENEWED
  const late = sync()
  // The sync is still waiting for its first answer. Without the check after each wait, the renewed
  // token of account 42 would replace the new sign-in of account 7.
  sidecar.hostToken = jwtOf('7')
  await initAuth()
  await late
  expect(getAuthenticatedAccountId()).toBe('7')
})

it('recovers at start-up, also with a sidecar that is only ready later', async () => {
  vi.useFakeTimers()
  sidecar.stop()
  sidecar.jwt = RENEWED
  const recovered = vi.fn()
  const started = restoreAuthOnStartup(recovered)
  // 1500 ms is the default limit of `restoreAuthOnStartup`, which must resolve by then even though
  // the sidecar is stopped.
  await vi.advanceTimersByTimeAsync(1500)
  await started
  expect(recovered).not.toHaveBeenCalled()
  sidecar.start()
  // A repeated start must not report the recovery twice.
  sidecar.start()
  await vi.advanceTimersByTimeAsync(0)
  expect(recovered).toHaveBeenCalledOnce()
  expect(getAuthHeader()).toBe(`Bearer ${RENEWED}`)
})

it('refuses to sign out while tasks run, and changes nothing; later it leaves nothing', async () => {
  const reset = vi.fn()
  setSignOutReset(reset)
  createApi(getAuthHeader)
  localStorage.setItem('yvo_onboarded', '1')
  sidecar.on['POST /auth/logout'] = () => refusal(409, 'tasks_unfinished')
  await expect(logout()).rejects.toMatchObject({ status: 409, message: 'tasks_unfinished' })
  expect([isAuthenticated(), sidecar.hostToken, localStorage.getItem('yvo_onboarded')]).toEqual([
    true,
    OLD,
    '1',
  ])
  expect(reset).not.toHaveBeenCalled()

  vi.useFakeTimers()
  sidecar.on['POST /auth/logout'] = () => HUNG
  const done = logout()
  // A sidecar that never answers may delay the sign-out by 5000 ms at most.
  await vi.advanceTimersByTimeAsync(5000)
  await done
  expect([getAuthenticatedAccountId(), sidecar.hostToken, localStorage.getItem('yvo_onboarded')]).toEqual([
    null,
    null,
    null,
  ])
  expect(reset).toHaveBeenCalledOnce()
  // The server must still be sent the old token, although the window has dropped it by the end.
  const revoked = sidecar.calls.find(({ path }) => path === '/api/auth/logout')
  expect(revoked?.headers.get('Authorization')).toBe(`Bearer ${OLD}`)
})
