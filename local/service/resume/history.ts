import { optional, text } from '../../shared/fields'
import type { HhAccount } from '../accounts/HhAccounts'
import type { Clock } from '../clock'
import { type Endpoint, endpoint, refuse } from '../http/endpoint'
import { rewrite, type Sections } from './resumeText'

const REVIEWS_PER_PAGE = 3
const SNIPPET_LENGTH = 200
const ROLLBACK_LIMIT_MS = 24 * 60 * 60 * 1000
/** How long it takes to write a resume to HH. */
export const WRITING_MS = 1200

/** A review that the AI has written. */
export interface SavedReview {
  id: number
  at: number
  /** The text of the resume. */
  resume: string
  /** In the light markup of the AI. */
  text: string
}

/** A change that was written to a resume on HH. */
export interface ResumeEdit {
  id: number
  at: number
  source: 'pre_rewrite' | 'pre_fix' | 'manual'
  sections: { title?: boolean; skills?: boolean; about?: boolean; experience?: number }
  restoredAt: number | null
  /** What the resume said before. Edits of a scenario have only happened on paper. */
  before?: { url: string; sections: Sections }
}

const SOURCE_LABELS = { pre_rewrite: 'Прожарка', pre_fix: 'Исправление блокировки', manual: 'Правка' }

/** Gives a resume the text that it had before an edit. */
export function rollBack(account: HhAccount, edit: ResumeEdit, now: number): void {
  const resume = account.resumes.find(({ url }) => url === edit.before?.url)
  if (resume && edit.before) rewrite(resume, edit.before.sections)
  edit.restoredAt = now
}

const isoOf = (time: number | null) => time && new Date(time).toISOString()

/** The user's reviews, and the edits of the active HH account's resumes; both lists begin with the newest. */
export function resumeHistoryEndpoints(clock: Clock): Endpoint[] {
  const listed = ({ id, at, resume }: SavedReview) => ({
    id,
    created_at: isoOf(at),
    resume_snippet: resume.slice(0, SNIPPET_LENGTH),
  })
  return [
    endpoint('GET /roast/history', {
      query: { offset: optional(text({ pattern: /^\d+$/ })) },
      answer: ({ query }, { reviews }) => {
        const start = Number(query.offset ?? 0)
        const end = start + REVIEWS_PER_PAGE
        return { items: reviews.slice(start, end).map(listed), has_more: reviews.length > end }
      },
    }),
    endpoint('GET /roast/history/:id', {
      answer: ({ params }, { reviews }) => {
        const review = reviews.find(({ id }) => id === Number(params.id))
        if (!review) throw refuse(404, 'not_found', 'Этого разбора больше нет.')
        return { item: { ...listed(review), roast_result: review.text } }
      },
    }),
    endpoint('GET /resume-history', {
      answer: (_, { hhAccounts: { active } }) => ({
        snapshots: (active?.resumeEdits ?? []).map(({ id, at, source, sections, restoredAt }) => ({
          id,
          source,
          source_label: SOURCE_LABELS[source],
          created_at: isoOf(at),
          sections_summary: sections,
          restored_at: isoOf(restoredAt),
        })),
      }),
    }),
    endpoint('POST /resume-history/:id/restore', {
      body: {},
      answer: async ({ params }, { hhAccounts: { active } }) => {
        const edit = active?.resumeEdits.find(({ id }) => id === Number(params.id))
        if (!active || !edit) throw refuse(404, 'not_found', 'Этой правки больше нет.')
        if (edit.restoredAt) return { ok: false, error: 'Эта правка уже откачена.' }
        if (clock.now() - edit.at > ROLLBACK_LIMIT_MS)
          return { ok: false, error: 'Откатить правку можно в течение 24 часов. Этой правке больше.' }
        await clock.pause(WRITING_MS)
        rollBack(active, edit, clock.now())
        return { ok: true }
      },
    }),
  ]
}
