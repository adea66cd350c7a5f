import { t } from '@shared/i18n'

const MINUTES_PER_APPLICATION = 3

/** The time that the user would have spent on sending these applications by hand. */
export function formatSavedTime(sent: number | null | undefined): string {
  const minutes = Math.round(sent ?? 0) * MINUTES_PER_APPLICATION
  if (!(minutes > 0)) return t('0 мин')
  return minutes < 60 ? t('~{p0} мин', { p0: minutes }) : t('~{p0} ч', { p0: Math.round(minutes / 60) })
}
