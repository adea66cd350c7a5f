/** What LinkedIn shows of the user's own profile. Whatever can't be read is missing or empty. */
export interface LinkedInProfileSections {
  name?: string
  headline?: string
  about?: string
  skills?: string[]
}

/** The two labels stay the same in every interface language: the sidecar writes them, too, and the AI looks for them. */
const ABOUT_LABEL = 'About / О себе:'
const SKILLS_LABEL = 'Skills / Навыки:'

/** The user's profile as one text. It is empty when the profile holds nothing but the name. */
export function profileTextFromSections(sections: LinkedInProfileSections): string {
  const headline = sections.headline?.trim() ?? ''
  const about = sections.about?.trim() ?? ''
  const skills = (sections.skills ?? []).map((skill) => skill.trim()).filter(Boolean)
  if (!headline && !about && !skills.length) return ''
  return [
    sections.name?.trim(),
    headline,
    about && `${ABOUT_LABEL}\n${about}`,
    skills.length && `${SKILLS_LABEL} ${skills.join(', ')}`,
  ]
    .filter(Boolean)
    .join('\n\n')
}
