import { inject } from 'vue'
import {
  LINKEDIN_PROFILE_APPLIER,
  LINKEDIN_PROFILE_SECTIONS,
  type LinkedInProfileApplyRequest,
  type ProfileApplyAnswer,
} from '@shared/lib/profileTools'

/**
 * Returns the function that writes sections to LinkedIn, or null where that isn't possible. If the answer is lost, it
 * reads the profile to learn what was written.
 */
export function useProfileWriter() {
  const apply = inject(LINKEDIN_PROFILE_APPLIER, null)
  const read = inject(LINKEDIN_PROFILE_SECTIONS, null)
  if (!apply) return null

  return async (request: LinkedInProfileApplyRequest): Promise<ProfileApplyAnswer> => {
    const answer = await apply(request)
    if (answer.ok || answer.error !== 'network' || answer.applied?.length || !read) return answer
    const { sections } = await read()
    if (!sections) return answer
    const { headline, about, skills } = request
    const known = new Set(sections.skills?.map((skill) => skill.trim().toLowerCase()))
    const holds = {
      headline: headline !== undefined && sections.headline?.trim() === headline.trim(),
      about: about !== undefined && sections.about?.trim() === about.trim(),
      skills: skills !== undefined && skills.every((skill) => known.has(skill.trim().toLowerCase())),
    }
    const applied = Object.entries(holds).flatMap(([section, isWritten]) => (isWritten ? [section] : []))
    // `confirmed` is no section.
    return { ...answer, ok: applied.length === Object.keys(request).length - 1, applied }
  }
}
