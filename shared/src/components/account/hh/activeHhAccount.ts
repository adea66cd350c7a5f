import { api, type HhSession } from '@shared/api'
import { notifyServerStateEvent, onServerStateEvent, sessionEpoch } from '@shared/lib/serverStateBus'

/**
 * Announces `hh-session-switched` when another HH account has become active. The server can have switched although its
 * answer was lost, so every list of accounts is compared with what the window knew.
 */

/** The active account's id; null for none, undefined when not known. */
let activeId: number | null | undefined

onServerStateEvent((event) => {
  if (event === 'session-reset') activeId = undefined
})

/** Call it with every list that the server sends. */
export function checkActiveHhAccount(sessions: readonly HhSession[]): void {
  const before = activeId
  rememberActiveHhAccount(sessions)
  if (before !== undefined && before !== activeId) notifyServerStateEvent('hh-session-switched')
}

/** Call it after a change whose request has announced it already. */
export function rememberActiveHhAccount(sessions: readonly HhSession[]): void {
  activeId = sessions.find((session) => session.is_active)?.id ?? null
}

/** Call it after a change that is certain. The next list doesn't announce it again. */
export function announceHhSwitch(): void {
  activeId = undefined
  notifyServerStateEvent('hh-session-switched')
}

/** Loads the list only to compare it. Never fails. */
export async function lookForHhSwitch(): Promise<void> {
  const epoch = sessionEpoch.value
  const { items } = await api.getHhSessions().catch(() => ({ items: undefined }))
  if (items && epoch === sessionEpoch.value) checkActiveHhAccount(items)
}
