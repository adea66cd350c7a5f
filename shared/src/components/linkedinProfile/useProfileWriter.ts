import { inject, ref } from 'vue'
import { t } from '@shared/i18n'
import { formatAppliedSections } from '@shared/lib/linkedinSections'
import {
  LINKEDIN_PROFILE_APPLIER,
  LINKEDIN_PROFILE_SECTIONS,
  type LinkedInProfileApplyRequest,
  type ProfileApplyAnswer,
} from '@shared/lib/profileTools'
import { type WithoutNulls, withoutNulls } from '@shared/utils/withoutNulls'

/** What became of a write to LinkedIn. */
export interface WriteOutcome extends WithoutNulls<ProfileApplyAnswer> {
  /** The sections that may or may not have been written: the answer was lost, and the profile doesn't tell. */
  unknown?: string[]
}

/** Writes sections to LinkedIn. Returns null where that isn't possible. */
export function useProfileWriter() {
  const apply = inject(LINKEDIN_PROFILE_APPLIER, null)
  const read = inject(LINKEDIN_PROFILE_SECTIONS, null)
  if (!apply) return null
  /** The answer to a write was lost, and the profile is being read to learn what was written. */
  const isChecking = ref(false)

  const write = async (request: LinkedInProfileApplyRequest): Promise<WriteOutcome> => {
    const answer = withoutNulls(await apply(request))
    if (answer.ok || answer.error !== 'network' || answer.applied?.length || !read) return answer
    const sent = Object.keys(request).filter((key) => key !== 'confirmed')
    isChecking.value = true
    const { sections } = await read().finally(() => (isChecking.value = false))
    if (!sections) return { ...answer, unknown: sent }
    const { headline, about, skills } = request
    const known = new Set(sections.skills?.map((skill) => skill.trim().toLowerCase()))
    const holds = {
      headline: headline !== undefined && sections.headline?.trim() === headline.trim(),
      about: about !== undefined && sections.about?.trim() === about.trim(),
      skills: skills !== undefined && skills.every((skill) => known.has(skill.trim().toLowerCase())),
    }
    const applied = Object.entries(holds).flatMap(([section, isWritten]) => (isWritten ? [section] : []))
    return {
      ...answer,
      ok: applied.length === sent.length,
      applied,
      // The description of a job can't be read.
      unknown: sent.filter((section) => section === 'experience'),
    }
  }
  return { write, isChecking }
}

export const checkingText = () => t('LinkedIn не ответил. Читаем профиль, чтобы узнать, что записалось…')

export const unknownText = (sections: readonly string[]) =>
  t('Неизвестно, записалось ли: {p0}. Проверь профиль в LinkedIn.', { p0: formatAppliedSections(sections) })
