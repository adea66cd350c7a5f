import { api } from '@shared/api'

let ending: Promise<unknown> = Promise.resolve()

/** Cancels the user's open HH sign-in on the server. Resolves when the server has answered, also after a failure. */
export function endHhLogin(): Promise<unknown> {
  ending = api.hhLoginCancel().catch(() => {})
  return ending
}

/** Wait for this before starting a sign-in: a cancel request that arrives later would end the new one. */
export const lastHhLoginEnded = (): Promise<unknown> => ending
