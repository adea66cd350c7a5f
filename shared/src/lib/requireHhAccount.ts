import { t } from '@shared/i18n'
import { waitAtMost } from '@shared/utils/waitAtMost'
import { activeHhAccount } from './activeHhAccount'
import { settingsQuery } from './serverQueries'

/** The user has pressed a button and waits, so a server that hangs is given up sooner than elsewhere. */
const LOOK_MS = 10_000

/** Another HH account is active than the one that the user sees. Nothing was done, and the window shows the new one. */
export class HhAccountChanged extends Error {
  constructor() {
    super(t('Аккаунт HH сменился, поэтому ничего не сделано. Проверь, что показано теперь, и повтори.'))
  }
}

/**
 * Call it before a request that acts for the active HH account without naming it, so that nothing is done for another
 * one. `shown` is the account that the user sees. Rejects with `HhAccountChanged`, or when the server can't be asked.
 */
export async function requireHhAccount(shown = activeHhAccount.value): Promise<void> {
  let isAnswered = false
  const settings = settingsQuery.refresh().finally(() => (isAnswered = true))
  await waitAtMost(LOOK_MS, settings)
  if (!isAnswered) {
    // The next attempt sends a request of its own.
    settingsQuery.invalidate()
    throw new Error(t('Сервер не отвечает, поэтому ничего не сделано. Попробуй ещё раз.'))
  }
  const { hh_session_id: active } = await settings
  if (shown !== undefined && active !== undefined && shown !== active) throw new HhAccountChanged()
}

/** Finds out whether another account has become active, and tells the window: see `activeHhAccount`. Never fails. */
export async function lookForHhSwitch(): Promise<void> {
  await settingsQuery.refresh().catch(() => null)
}
