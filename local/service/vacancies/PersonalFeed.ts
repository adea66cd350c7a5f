import type { Person } from '../people'
import { type Profile, profileOf } from './fit'

export interface FeedLike {
  id: number
  parser_vacancy_id: number
  vacancy_title: string
  employer: string
  salary: string
  source_url: string
  added_at: string
}

/** What a user has done with the vacancies of the public index. */
export interface PersonalFeed {
  /** The newest first. */
  likes: FeedLike[]
  /** Ids of the recommendations that the user has hidden. */
  hidden: number[]
  subscriptions: { id: number; label: string; filters: Record<string, unknown> }[]
  /** The name of an uploaded resume, which recommendations then use in place of the one on HH. */
  resumeFile: string | null
  /** How many matches have been scored since the service started. */
  scored: number
}

export const FRESH_FEED: PersonalFeed = {
  likes: [],
  hidden: [],
  subscriptions: [],
  resumeFile: null,
  scored: 0,
}

/** The resume that recommendations and match scores are built for; `url` is null for an uploaded file. */
export function resumeInUse({
  feed,
  hhAccounts: { active },
}: Person): { url: string | null; profile: Profile } | null {
  if (feed.resumeFile) return { url: null, profile: profileOf(feed.resumeFile) }
  if (!active?.valid || active.resumesBlocked) return null
  const resume = active.resumes.find(({ url }) => url === active.selectedResume) ?? active.resumes[0]
  return resume ? { url: resume.url, profile: profileOf(resume.title) } : null
}

export const resumeSource = ({ feed }: Person) => ({
  resume_source: feed.resumeFile ? 'uploaded' : 'hh',
  resume_filename: feed.resumeFile,
})
