import type { ResumeSectionKey, ResumeSections } from '@shared/api'

/** The order in which sections are shown. */
export const SECTION_KEYS: readonly ResumeSectionKey[] = ['title', 'skills', 'about', 'experience']

/** Which edits the user wants to have written to HH. */
export interface Ticks {
  title: boolean
  skills: boolean
  about: boolean
  /** Jobs, by their place in the resume. */
  experienceIdx: Set<number>
}

/** A section, or a job by its place in the resume. */
export type RowKey = 'title' | 'skills' | 'about' | number

type Jobs = NonNullable<ResumeSections['experience']>

const isSameText = (one: string | null | undefined, other: string | null | undefined) =>
  typeof one === 'string' && typeof other === 'string' && one.trim() === other.trim()

function isSameSet(one: readonly string[], other: readonly string[] | null | undefined): boolean {
  if (one.length !== other?.length) return false
  const [ours, theirs] = [one, other].map((list) => new Set(list.map((item) => item.trim())))
  return ours?.size === theirs?.size && [...(ours ?? [])].every((item) => theirs?.has(item))
}

/** Returns the part of the proposed edits that differs from what is on HH. */
export function changesOf(proposed: ResumeSections, previous: ResumeSections | null): ResumeSections {
  const changes: ResumeSections = {}
  const { title, skills, about, experience } = proposed
  if (typeof title === 'string' && !isSameText(title, previous?.title)) changes.title = title
  if (skills && !isSameSet(skills, previous?.skills)) changes.skills = skills
  if (typeof about === 'string' && !isSameText(about, previous?.about)) changes.about = about
  const jobs = experience?.map((job, index) =>
    isSameText(job?.description, previous?.experience?.[index]?.description) ? null : job,
  )
  if (jobs?.some(Boolean)) changes.experience = jobs
  return changes
}

/** Returns what HH has after `written` was applied to it. */
export function afterApply(before: ResumeSections | null, written: ResumeSections): ResumeSections {
  const { experience } = written
  const all = { ...before, ...written }
  return experience ? { ...all, experience: jobsOver(before?.experience, experience) } : all
}

/** Puts newer jobs over older ones. Where there is no newer text, the older one stays. */
function jobsOver(older: ResumeSections['experience'], newer: Jobs): Jobs {
  const length = Math.max(older?.length ?? 0, newer.length)
  return Array.from({ length }, (_, index) => newer[index] ?? older?.[index] ?? null)
}

const filled = (items: readonly string[]) => items.map((item) => item.trim()).filter(Boolean)

/** Returns what is to be written to HH: the ticked changes that aren't empty. */
export function chosenSections(changes: ResumeSections, ticks: Ticks): ResumeSections {
  const chosen: ResumeSections = {}
  const [title, about] = [changes.title?.trim(), changes.about?.trim()]
  const skills = filled(changes.skills ?? [])
  if (title && ticks.title) chosen.title = title
  if (skills.length > 0 && ticks.skills) chosen.skills = skills
  if (about && ticks.about) chosen.about = about
  const jobs = changes.experience?.map((job, index): Jobs[number] => {
    const description = job?.description?.trim()
    return description && ticks.experienceIdx.has(index) ? { description } : null
  })
  if (jobs?.some(Boolean)) chosen.experience = jobs
  return chosen
}

/** The sections and jobs that have a text. */
export function rowsIn(sections: ResumeSections): RowKey[] {
  const keys = (['title', 'skills', 'about'] as const).filter((key) => sections[key]?.length)
  return [...keys, ...proposedJobs(sections)]
}

export const countSections = (sections: ResumeSections): number => rowsIn(sections).length

/** Which of the sent sections HH hasn't taken, if it says so. Names that aren't ours tell nothing. */
export function refusedSections(sent: ResumeSections, taken: readonly string[]): ResumeSectionKey[] {
  const isKnown = taken.length > 0 && taken.every((name) => SECTION_KEYS.some((key) => key === name))
  return isKnown ? SECTION_KEYS.filter((key) => sent[key] && !taken.includes(key)) : []
}

/** The jobs for which there is a proposal. */
export const proposedJobs = (sections: ResumeSections | null | undefined): number[] =>
  (sections?.experience ?? []).flatMap((job, index) => (job?.description ? [index] : []))

/** Reads what the user typed into the field for skills: separated by commas or line breaks, each one once. */
export const skillsIn = (text: string): string[] => [...new Set(filled(text.split(/[,\n]/)))]
