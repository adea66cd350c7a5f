/*
 * Turns a resume section's key into its translated label.
 */
import type { ResumeSectionKey } from '@shared/api'
import { t } from '@shared/i18n'

/**
 * Functions, so `t` runs at each lookup, not at import.
 */
const LABELS: Record<ResumeSectionKey, () => string> = {
  title: () => t('Заголовок'),
  skills: () => t('Навыки'),
  about: () => t('О себе'),
  experience: () => t('Опыт'),
}

export const sectionLabel = (key: ResumeSectionKey): string => LABELS[key]()
