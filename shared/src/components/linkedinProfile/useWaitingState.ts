import { type EffectScope, effectScope, inject, type InjectionKey, onScopeDispose } from 'vue'
import { sessionEpoch } from '@shared/lib/serverStateBus'

interface WaitingPage {
  scope: EffectScope
  state: unknown
  /** The session in which the user left. */
  epoch: number
}

/** A page's state that outlives the page. The application provides the map, which has them by page. */
export const WAITING_PAGES: InjectionKey<Map<string, WaitingPage>> = Symbol('waitingPages')

const AWAY = ['no_linkedin_session', 'auth_required', 'run_active']

/** Whether LinkedIn can only be used again once the user has signed in there, or a run has ended. */
export const sendsUserAway = (code = '') => AWAY.includes(code)

/**
 * Returns the state of a page, made by `create`. While its `isWaiting` is true, the user has to leave the page before
 * they can go on, so it waits for them to come back. Otherwise it ends with the page; after a new sign-in, too.
 */
export function useWaitingState<State extends { isWaiting: boolean }>(
  page: string,
  create: () => State,
): State {
  const waiting = inject(WAITING_PAGES, null)
  const left = waiting?.get(page)
  waiting?.delete(page)
  const former = left?.epoch === sessionEpoch.value ? left : undefined
  if (!former) left?.scope.stop()
  const scope = former?.scope ?? effectScope(true)
  const state = (former?.state as State | undefined) ?? scope.run(create)!
  onScopeDispose(() => {
    if (waiting && state.isWaiting) waiting.set(page, { scope, state, epoch: sessionEpoch.value })
    else scope.stop()
  })
  return state
}
