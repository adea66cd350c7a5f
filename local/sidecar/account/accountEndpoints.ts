/*
 * Connects HTTP routes to the sidecar's `ServiceSession` and passes the outcome of a browser
 * sign-in on as an event. The callback page only forwards the code; the session gets its token
 * through a separate POST to `/auth/token`. `expectsCallback` links the two routers: one route
 * sets it, the callback clears it.
 */
import { text } from '../../shared/fields'
import type { Call, Router } from '../../shared/http'
import { boardPage } from '../boards/boardPage'
import { sendPage } from '../boards/BoardWindows'
import { readBody, refuse } from '../body'
import type { Sidecar } from '../Sidecar'

/** Endpoints for the service's sign-in token. `onSignedIn` is called after each new token. */
export function accountEndpoints(routes: Router, sidecar: Sidecar, onSignedIn: () => void): void {
  const { session, events, windows } = sidecar
  let expectsCallback = false

  // While a task or run is unfinished, this throws a 409 and the token stays.
  const signOut = () => {
    session.signOut()
    return { ok: true }
  }

  routes
    .on('POST', '/auth/token', async (call) => {
      const { jwt } = readToken(call)
      await session.signIn(jwt)
      onSignedIn()
      return { ok: true }
    })
    .on('DELETE', '/auth/token', signOut)
    .on('POST', '/auth/logout', signOut)
    .on('POST', '/auth/refresh', async () => {
      await session.keepFresh()
      // After a 401 from the service the token is gone, so `jwt` is null here.
      return session.answer
    })
    .on('POST', '/auth/expect-callback', () => {
      expectsCallback = true
      return { ok: true }
    })

  // The service's sign-in page redirects the browser here. It is accepted once after each `expect-callback`.
  windows.pages.on('GET', '/oauth/callback', (call) => {
    if (!expectsCallback) throw refuse(409, 'callback_not_expected')
    // Cleared before the query is read, so a failed sign-in uses it up too.
    expectsCallback = false
    const code = call.query.get('code') ?? ''
    // `?code=abc` gives null, an empty query `no_code`; a given `error` wins even beside a code.
    const error = call.query.get('error') ?? (code ? null : 'no_code')
    events.send({ type: 'oauth_callback', code, ...(error ? { error } : {}) })
    const said = error
      ? 'Вход не выполнен. Вернись в приложение и попробуй ещё раз.'
      : 'Вернись в приложение.'
    return sendPage(call, boardPage(error ? 'Вход отклонён' : 'Вход выполнен', { text: said }))
  })
}

function readToken(call: Call) {
  try {
    return readBody(call, { jwt: text({ min: 1 }) })
  } catch {
    throw refuse(400, 'invalid_body')
  }
}
