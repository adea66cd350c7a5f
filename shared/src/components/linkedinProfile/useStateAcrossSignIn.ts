import { type EffectScope, effectScope, inject, type InjectionKey, onScopeDispose } from 'vue'

/** A page's state that outlives the page. The application provides the map, which has them by page. */
export const WAITING_PAGES: InjectionKey<Map<string, { scope: EffectScope; state: unknown }>> =
  Symbol('waitingPages')

/** Whether LinkedIn couldn't be read or written because the user has to sign in there first. */
export const isSignInMissing = (code?: string) => code === 'no_linkedin_session' || code === 'auth_required'

/**
 * Returns the state of a page, made by `create`. The user signs in to LinkedIn on another page. While `needsSignIn` is
 * true, the state therefore waits for them to come back; otherwise it ends with the page.
 */
export function useStateAcrossSignIn<State extends { needsSignIn: boolean }>(
  page: string,
  create: () => State,
): State {
  const waiting = inject(WAITING_PAGES, null)
  const former = waiting?.get(page) as { scope: EffectScope; state: State } | undefined
  waiting?.delete(page)
  const scope = former?.scope ?? effectScope(true)
  const state = former?.state ?? scope.run(create)!
  onScopeDispose(() => {
    if (waiting && state.needsSignIn) waiting.set(page, { scope, state })
    else scope.stop()
  })
  return state
}
