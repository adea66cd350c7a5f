import { api } from '@shared/api'

let ending: Promise<unknown> = Promise.resolve()

/** Ends the user's sign-in on the server; whether that worked makes no difference here. */
export function endHhLogin(): Promise<unknown> {
  ending = api.hhLoginCancel().catch(() => {})
  return ending
}

/** The next sign-in waits for it: a cancel that arrived late would end the new one. */
export const lastHhLoginEnded = (): Promise<unknown> => ending
