import { t } from '@shared/i18n'
import { type HhAccount, type SidecarClient, SidecarRequestError } from './SidecarClient'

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

/** Returns a copy of the list in which another account is active. */
export const withActiveHhAccount = (accounts: readonly HhAccount[], id: HhAccount['id']): HhAccount[] =>
  accounts.map((account) => ({ ...account, is_active: account.id === id ? 1 : 0 }))

/** Makes an account the active one. If the answer is lost, the accounts themselves tell whether that worked. */
export async function activateHhAccount(client: SidecarClient, id: HhAccount['id']): Promise<void> {
  try {
    await client.activateHhAccount(id)
  } catch (error) {
    if (error instanceof SidecarRequestError) throw error
    if (findActiveHhAccount(await client.hhAccounts())?.id !== id) throw error
  }
}
