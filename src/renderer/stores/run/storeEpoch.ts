import { useLatest } from '@shared/composables/useLatest'

const link = useLatest()

/** A reconnection or another user makes the results of everything that still waits worthless. */
export const raiseStoreEpoch = link.cancel

/** Returns a check that stays true until then. Call it after every `await`. */
export const beginInEpoch = link.capture
