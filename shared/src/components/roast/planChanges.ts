import type { ResumeSectionKey, ResumeSections } from '@shared/api'

/** The order in which sections are shown. */
export const SECTION_KEYS: readonly ResumeSectionKey[] = ['title', 'skills', 'about', 'experience']

/** The edits that the user has ticked. Only these are written to HH. */
export interface Ticks {
  title: boolean
  skills: boolean
  about: boolean
  /** The indexes of the jobs in the resume. */
  experienceIdx: Set<number>
}

/** A section, or the index of a job. */
export type RowKey = 'title' | 'skills' | 'about' | number

type Jobs = NonNullable<ResumeSections['experience']>

const isSameText = (one: string | null | undefined, other: string | null | undefined) =>
  typeof one === 'string' && typeof other === 'string' && one.trim() === other.trim()

function isSameSet(one: readonly string[], other: readonly string[] | null | undefined): boolean {
  if (one.length !== other?.length) return false
  const [ours, theirs] = [one, other].map((list) => new Set(list.map((item) => item.trim())))
  return ours?.size === theirs?.size && [...(ours ?? [])].every((item) => theirs?.has(item))
}

/** Returns the proposed texts that differ from those on HH. */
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

/** Returns the texts on HH after `written` has replaced some of them. */
export function afterApply(before: ResumeSections | null, written: ResumeSections): ResumeSections {
  const { experience } = written
  const all = { ...before, ...written }
  return experience ? { ...all, experience: jobsOver(before?.experience, experience) } : all
}

/** Returns the older jobs with the newer ones in their places. Where `newer` has none, the older one stays. */
function jobsOver(older: ResumeSections['experience'], newer: Jobs): Jobs {
  const length = Math.max(older?.length ?? 0, newer.length)
  return Array.from({ length }, (_, index) => newer[index] ?? older?.[index] ?? null)
}

const filled = (items: readonly string[]) => items.map((item) => item.trim()).filter(Boolean)

/** Returns the changes to write to HH: those that are ticked and not empty. */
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

/** Returns the sections and jobs that have a text. */
export function rowsIn(sections: ResumeSections): RowKey[] {
  const keys = (['title', 'skills', 'about'] as const).filter((key) => sections[key]?.length)
  return [...keys, ...proposedJobs(sections)]
}

export const countSections = (sections: ResumeSections): number => rowsIn(sections).length

/**
 * Returns the sections that were sent but not saved by HH. `taken` are the names of the saved ones, from the server. If
 * it is empty or has unknown names, it says nothing, and the result is empty.
 */
export function refusedSections(sent: ResumeSections, taken: readonly string[]): ResumeSectionKey[] {
  const isKnown = taken.length > 0 && taken.every((name) => SECTION_KEYS.some((key) => key === name))
  return isKnown ? SECTION_KEYS.filter((key) => sent[key] && !taken.includes(key)) : []
}

/** Returns the indexes of the jobs that have a proposed text. */
export const proposedJobs = (sections: ResumeSections | null | undefined): number[] =>
  (sections?.experience ?? []).flatMap((job, index) => (job?.description ? [index] : []))

/** Returns the skills that the user has typed, separated by commas or line breaks, without duplicates. */
export const skillsIn = (text: string): string[] => [...new Set(filled(text.split(/[,\n]/)))]
