import type { LinkedInSection } from '@shared/api'

export type TextSection = Exclude<LinkedInSection, 'skills'>

/** The order in which sections are rewritten, shown and named. */
export const SECTIONS: readonly LinkedInSection[] = ['headline', 'about', 'experience', 'skills']
export const TEXT_SECTIONS: readonly TextSection[] = ['headline', 'about', 'experience']

/** The most characters that LinkedIn takes. */
export const TEXT_LIMITS: Readonly<Record<TextSection, number>> = {
  headline: 220,
  about: 2600,
  experience: 2000,
}
export const MAX_SKILLS = 20
const MAX_SKILL_LENGTH = 100

/** Counts as LinkedIn does: an emoji is one character. */
export const charCount = (text: string) => [...text.trim()].length

export const fits = (section: TextSection, text: string) => charCount(text) <= TEXT_LIMITS[section]

/** What LinkedIn can take of a list of skills, each of them once. */
export function normalizeSkills(skills: readonly unknown[]): string[] {
  const kept = new Map<string, string>()
  for (const item of skills) {
    const skill = typeof item === 'string' ? item.trim() : ''
    const key = skill.toLowerCase()
    if (skill && charCount(skill) <= MAX_SKILL_LENGTH && !kept.has(key)) kept.set(key, skill)
    if (kept.size === MAX_SKILLS) break
  }
  return [...kept.values()]
}
