import { formatPhoneInput, isPhoneInput } from '@shared/composables/usePhoneMask'
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'

/** Returns the name to show for an HH account, made from its email, phone number or provider id. */
export function hhAccountLabel(identifier: string | null | undefined, id?: number): string {
  if (!identifier) {
    return id === undefined ? t('Аккаунт {p0}', { p0: HH_SITE }) : t('Аккаунт #{p0}', { p0: String(id) })
  }
  return isPhoneInput(identifier) ? formatPhoneInput(identifier) : identifier
}
