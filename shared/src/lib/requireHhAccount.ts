import { t } from '@shared/i18n'
import { activeHhAccount } from './activeHhAccount'
import { settingsQuery } from './serverQueries'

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
  const { hh_session_id: active } = await settingsQuery.refresh()
  if (shown !== undefined && active !== undefined && shown !== active) throw new HhAccountChanged()
}

/** Finds out whether another account has become active, and tells the window: see `activeHhAccount`. Never fails. */
export async function lookForHhSwitch(): Promise<void> {
  await settingsQuery.refresh().catch(() => null)
}
