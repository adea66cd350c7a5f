import { formatPhoneInput, isPhoneInput } from '@shared/composables/usePhoneMask'
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'

/** Names an HH account that the server keeps, by how it signs in: an e-mail, a phone number, a provider's id. */
export function hhAccountLabel(identifier: string | null | undefined, id?: number): string {
  if (!identifier) {
    return id === undefined ? t('Аккаунт {p0}', { p0: HH_SITE }) : t('Аккаунт #{p0}', { p0: id })
  }
  return isPhoneInput(identifier) ? formatPhoneInput(identifier) : identifier
}
