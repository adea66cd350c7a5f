import { t } from '@shared/i18n'
import type { HhAccount } from './SidecarClient'

/** How the HH accounts of this computer are named in choosers and messages. */

/** The user's own name for the account comes before the board's. */
export const hhAccountLabel = ({ id, label, display_name: name, hh_email: email }: HhAccount): string =>
  label || name || email || t('HH-аккаунт {p0}', { p0: id })

/** What tells accounts of the same name apart; never what the name says already. */
export function hhAccountDetails({ label, display_name: name, hh_email: email }: HhAccount): string {
  if (label) return name || email || ''
  return (name && email) || ''
}

export const hhAccountOption = (account: HhAccount): string =>
  [hhAccountLabel(account), hhAccountDetails(account)].filter(Boolean).join(' — ')

/** The account that runs use. */
export const findActiveHhAccount = (accounts: readonly HhAccount[]): HhAccount | undefined =>
  accounts.find(({ is_active: active }) => active)
