/*
 * Turns account summary data into short translated lines for HH accounts, cover letters and the
 * automatic boost. Each function returns at the first state that settles its text, so the order of
 * its checks decides which message wins when several states hold at once.
 */
import type { BoostSummary, LettersSummary } from '@shared/composables/useAccountSummary'
import { t } from '@shared/i18n'
import { activeHhAccount } from '@shared/lib/activeHhAccount'
import { hhMissingText } from '@shared/lib/hhMissingText'
import { countText } from '@shared/utils/countText'
import { pluralRu } from '@shared/utils/pluralRu'

/** "3 аккаунта · 1 требует входа" */
export function hhLine({ total, invalid }: { total: number; invalid: number }): string {
  if (total === 0) return hhMissingText(t('Не привязан'))
  const accounts = countText(total, t('аккаунт'), t('аккаунта'), t('аккаунтов'))
  if (invalid === 0) return accounts
  return t('{p0} · {p1} {p2} входа', {
    p0: accounts,
    p1: invalid,
    p2: pluralRu(invalid, t('требует'), t('требуют'), t('требуют')),
  })
}

/**
 * The filter counts only when the mode is neither 'off' nor 'fixed': 'fixed' with aiFilter true
 * still gives "Своё письмо".
 */
export function lettersLine({ coverMode, aiFilter }: LettersSummary): string {
  if (coverMode === 'off') return t('Без писем')
  if (coverMode === 'fixed') return t('Своё письмо')
  return aiFilter ? t('{p0} · умный фильтр', { p0: t('AI-письма') }) : t('AI-письма')
}

export function boostLine({ enabled, hasSession, scheduled }: BoostSummary): string {
  // Checked before the switch, so a boost that is enabled without a session still asks for a
  // sign-in or an account.
  if (!hasSession) return activeHhAccount.value ? t('Нужен вход в HH') : hhMissingText(t('Нужен аккаунт HH'))
  if (!enabled) return t('Автоподъём выключен')
  return scheduled ? t('Автоподъём по часам') : t('Автоподъём каждые 4 ч')
}
