import { warnBeforeDraftLoss } from '@shared/lib/unloadWarning'
import { plainCopy } from '@shared/utils/plainCopy'
import type { CandidateQuestionnaire, LinkedInAnswer } from './SidecarClient'

const LINKEDIN_ORIGIN = 'https://www.linkedin.com'
const JOB_PATH = /^\/jobs\/view\/\d+\/$/

/** Unsaved edits of one account's answers. */
export interface LinkedInAnswerDraft {
  /** Null when the questionnaire was not changed. */
  profile: CandidateQuestionnaire | null
  /** The questionnaire before the edits, as JSON. */
  baseline: string
  profileRevision: number
  /** By question id. */
  answers: Record<
    string,
    { value: LinkedInAnswer; baseline: LinkedInAnswer; revision: number; remember: boolean }
  >
}

/**
 * Returns the address of a job on LinkedIn, or an empty text if it isn't exactly that. Only such addresses are
 * opened or applied to: one with a query, a login or another host may lead anywhere.
 */
export function applicationUrl(value: unknown): string {
  if (typeof value !== 'string' || !URL.canParse(value)) return ''
  const { href, origin, pathname, username, password, search, hash } = new URL(value)
  if (origin !== LINKEDIN_ORIGIN || !JOB_PATH.test(pathname)) return ''
  return username || password || search || hash ? '' : href
}

const drafts = new Map<string | number, LinkedInAnswerDraft>()
let epoch = 0
warnBeforeDraftLoss(() => drafts.size > 0)

/** A panel reads it when it opens, so that it can't store edits after another user has signed in. */
export function linkedInAnswerDraftEpoch(): number {
  return epoch
}

/** Keeps a copy of an account's unsaved edits, or deletes it when there are none. */
export function keepLinkedInAnswerDraft(
  owner: string | number,
  draft: LinkedInAnswerDraft,
  capturedEpoch: number,
): void {
  if (capturedEpoch !== epoch) return
  if (!draft.profile && Object.keys(draft.answers).length === 0) drafts.delete(owner)
  // Copied through JSON, because `structuredClone` fails on reactive objects.
  else drafts.set(owner, plainCopy(draft))
}

/** Returns an account's unsaved edits and deletes the copy. */
export function takeLinkedInAnswerDraft(owner: string | number): LinkedInAnswerDraft | undefined {
  const draft = drafts.get(owner)
  drafts.delete(owner)
  return draft
}

export function clearLinkedInAnswerDrafts(): void {
  drafts.clear()
  epoch++
}
