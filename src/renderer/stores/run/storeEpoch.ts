import { useLatest } from '@shared/composables/useLatest'

const link = useLatest()
const session = useLatest()

/** Call it on a reconnection: requests that are still waiting must ignore their answers. */
export const raiseStoreEpoch = link.cancel

/** Returns a check that stays true until the next reconnection or sign-out. Call it after every `await`. */
export const beginInEpoch = link.capture

/** Call it when the user signs out. */
export const raiseSessionEpoch = session.cancel

/**
 * Returns a check that stays true until the user signs out, for requests that the sidecar may have carried out
 * although the connection broke before the answer.
 */
export const beginInSession = session.capture
