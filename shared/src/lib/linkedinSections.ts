import type { LinkedInSection } from '@shared/api'
import { t } from '@shared/i18n'
import { wordsOf } from '@shared/utils/wordsOf'

/** The sections of a LinkedIn profile that can be written. */
export const LINKEDIN_SECTION_LABELS: Readonly<Record<LinkedInSection, () => string>> = {
  headline: () => t('Хедлайн'),
  about: () => t('О себе'),
  experience: () => t('Последняя позиция'),
  skills: () => t('Навыки'),
}

/** Names sections in a message. The sidecar may know more sections than this window: those keep their codes. */
export const formatAppliedSections = (sections: readonly string[]) =>
  sections.map((section) => wordsOf(LINKEDIN_SECTION_LABELS, section) ?? section).join(', ')
