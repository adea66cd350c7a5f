import { t } from '@shared/i18n'
import type { HhAccount } from './SidecarClient'

/** Names of HH accounts in selects and messages. */

/** Returns the user's own label, else the name on HH. */
export const hhAccountLabel = ({ id, label, display_name: name, hh_email: email }: HhAccount): string =>
  label || name || email || t('HH-аккаунт {p0}', { p0: String(id) })

/** Returns details that distinguish accounts with the same name, without repeating the name. */
export function hhAccountDetails({ label, display_name: name, hh_email: email }: HhAccount): string {
  if (label) return name || email || ''
  return (name && email) || ''
}

export const hhAccountOption = (account: HhAccount): string =>
  [hhAccountLabel(account), hhAccountDetails(account)].filter(Boolean).join(' — ')

/** Options for a select. */
export const hhAccountOptions = (accounts: readonly HhAccount[]) =>
  accounts.map((account) => ({ value: account.id, label: hhAccountOption(account) }))

/** Returns the account that runs use. */
export const findActiveHhAccount = (accounts: readonly HhAccount[]): HhAccount | undefined =>
  accounts.find(({ is_active: active }) => active)
