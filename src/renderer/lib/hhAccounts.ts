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

/** For a chooser. */
export const hhAccountOptions = (accounts: readonly HhAccount[]) =>
  accounts.map((account) => ({ value: account.id, label: hhAccountOption(account) }))

/** The account that runs use. */
export const findActiveHhAccount = (accounts: readonly HhAccount[]): HhAccount | undefined =>
  accounts.find(({ is_active: active }) => active)

/** The same accounts after runs were given to another one. */
export const withActiveHhAccount = (accounts: readonly HhAccount[], id: HhAccount['id']): HhAccount[] =>
  accounts.map((account) => ({ ...account, is_active: account.id === id ? 1 : 0 }))
