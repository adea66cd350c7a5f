import type { ResumeList } from '@shared/api'
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'

/** Why no application can go out because of the resume; null when it can, and when the list merely failed to load. */
export function resumeApplyBlockReason(answer: ResumeList | null | undefined): string | null {
  if (!answer || answer.items?.length) return null
  const sites = { p0: HH_SITE.toUpperCase(), p1: HH_SITE }
  if (answer.reason === 'empty') {
    return t(
      'На {p0} нет резюме — создай его на {p1} (раздел «Настройки откликов» → «Аккаунт и резюме»)',
      sites,
    )
  }
  if (answer.reason !== 'blocked') return null
  return t('Резюме заблокировано на {p0} — подтверди в нём опыт работы, иначе отклики не уйдут', sites)
}
