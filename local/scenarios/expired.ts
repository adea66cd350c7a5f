import { everyday } from './default'
import { ANNA, MAIN_ACCOUNT, NEWCOMER } from './people'
import type { Scenario } from './Scenario'

/** The sign-in to the active HH account has expired: nothing on the server can apply until it is renewed. */
export const expired: Scenario = {
  ...everyday,
  service: { people: [{ ...ANNA, hhAccounts: [{ ...MAIN_ACCOUNT, valid: false }] }, NEWCOMER] },
}
