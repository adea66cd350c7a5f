import { ApiError, request } from '@shared/api'
import { correctClock, isJwtExpired } from '@shared/lib/session'
import { waitAtMost } from '@shared/utils/waitAtMost'
import { authState, isAuthenticated, requireLogin } from './authState'
import { handleUnauthorized } from './sidecarAuth'

/** How long a page waits for the check before the sign-in page opens in its place. */
const ANSWER_MS = 3000

let check: Promise<void> | undefined

/** Whether the user is signed in with a token that has expired by the computer's clock, which may be wrong. */
export const looksExpired = () => isAuthenticated() && isJwtExpired(authState.token)

/**
 * Asks the service about a token that looks expired. If it accepts the token, the clock is corrected. Otherwise, and
 * also without an answer in time, the session ends. Pages that open meanwhile share one check.
 */
export function checkTokenAge(): Promise<void> {
  check ??= askService().finally(() => (check = undefined))
  return check
}

async function askService(): Promise<void> {
  const { token, generation } = authState
  if (token === null) return
  let isAccepted = false
  const answer = request('/auth/me', { no401Redirect: true }).then(
    () => {
      isAccepted = true
      correctClock(token)
    },
    // Awaited, because the sidecar may have renewed the token.
    (failure) => (failure instanceof ApiError && failure.status === 401 ? handleUnauthorized() : undefined),
  )
  await waitAtMost(ANSWER_MS, answer)
  if (!isAccepted) requireLogin(token, generation)
}
