import { readonly, ref } from 'vue'
import { notifyServerStateEvent, onServerStateEvent, sessionEpoch } from './serverStateBus'

const known = ref<number | null>()

/**
 * The id of the HH account that is active on the server: null for none, undefined while it isn't known. Its user can
 * switch here, on the website or on a phone. The settings name the account, so each answer with them is compared with
 * what the window knew, and `hh-session-switched` tells of a difference. The sidecar has HH accounts of its own.
 */
export const activeHhAccount = readonly(known)

/** Raised by each switch: the answers to earlier requests may belong to the former account. */
let switches = 0

onServerStateEvent((event) => {
  if (event === 'hh-session-switched') switches++
  if (event === 'session-reset') known.value = undefined
})

/** Call it after a switch that was made in this window. Without an id, the next settings tell which account it is. */
export function announceHhSwitch(id?: number | null): void {
  known.value = id
  notifyServerStateEvent('hh-session-switched')
}

/**
 * Runs a request whose answer names the active account: `accountOf` returns its id, or undefined if it is missing. An
 * answer from before a switch counts for nothing, and the request is sent again.
 */
export async function readNamingAccount<T>(
  read: () => Promise<T>,
  accountOf: (answer: T) => number | null | undefined,
): Promise<T> {
  const session = sessionEpoch.value
  let answer: T
  let seen: number
  do {
    seen = switches
    answer = await read()
    if (session !== sessionEpoch.value) return answer
  } while (seen !== switches)
  const id = accountOf(answer)
  if (id === undefined || id === known.value) return answer
  if (known.value === undefined) known.value = id
  else announceHhSwitch(id)
  return answer
}
