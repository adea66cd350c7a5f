/*
 * Handles resumes that already exist: it lists them, has them reviewed, and has them rewritten. A
 * review, of a text or an uploaded PDF, returns the raw `Response`, which the caller reads as a
 * stream. A rewrite travels as `ResumeSections`: the preview proposes them, the caller passes
 * those to be saved to `rewriteApply`, and the `snapshot_id` in its answer can go to `resumeUndo`.
 * The history is a second way back, by the id of a listed snapshot.
 */
import { sseRequest } from '@shared/api/request'
import { retainedOperation } from '@shared/api/retainedOperations'
import { timeoutFor } from '@shared/api/timeouts'
import {
  type CallContext,
  type Envelope,
  exchange,
  forActiveAccount,
  get,
  idempotencyKey,
  listAnswer,
  path,
  query,
} from './call'

/** One of the user's resumes on HH. */
export interface JobBoardResume {
  url: string
  title: string
}

export interface ResumeList extends Envelope {
  items?: JobBoardResume[]
  /** Why the list is empty: "empty", "blocked", or another value after an error. */
  reason?: string | null
  hh_resumes_url?: string | null
}

export interface RoastPreset {
  id: string
  label: string
}

export interface RoastHistoryItem {
  id: number | string
  created_at: string
  resume_snippet?: string | null
}

/**
 * The same names as the fields of `ResumeSections`. Nothing ties the two types together, so a new
 * section has to be added to both.
 */
export type ResumeSectionKey = 'title' | 'skills' | 'about' | 'experience'

/** Texts of the resume's sections: current, proposed or to be saved. */
export interface ResumeSections {
  title?: string | null
  skills?: string[] | null
  about?: string | null
  /** One entry for each job of the resume; null leaves the job unchanged. */
  experience?: ({ description?: string | null } | null)[] | null
}

interface RewritePlan extends Envelope {
  proposed?: ResumeSections | null
  previous?: ResumeSections | null
  comments?: string | null
}

export interface RewriteResult extends Envelope {
  applied_sections?: string[] | null
  can_undo?: boolean
  /** The saved version to return to when the user undoes the change. */
  snapshot_id?: number | string | null
}

export interface ResumeHistorySnapshot {
  id: number | string
  source: string
  source_label: string
  created_at: string
  sections_summary?: { title?: boolean; skills?: boolean; about?: boolean; experience?: number } | null
  restored_at?: string | null
}

/** An empty list is sent as null, which lets the server choose. */
const listOrNull = <T>(list: T[] | null | undefined) => (list?.length ? list : null)

export const resumeReviewEndpoints = {
  getResumes: (hhSessionId?: number | null) =>
    exchange<ResumeList>('GET', `/resumes${query({ hh_session_id: hhSessionId })}`),

  /** Returns an event stream with the review. */
  roastResume: (
    resumeText?: string | null,
    model?: string | null,
    preset?: string | null,
    isRetry?: boolean,
    resumeUrl?: string | null,
    operationId?: string | null,
    signal?: AbortSignal,
  ): Promise<Response> => {
    // Missing and empty texts both become null, so either way the body is the same. That matters
    // twice, as the body is sent and also describes the work for `retainedOperation`.
    const body = {
      resume_text: resumeText || null,
      model: model || null,
      preset: preset || null,
      is_retry: isRetry ?? false,
      resume_url: resumeUrl || null,
    }
    const call = (id: string) =>
      sseRequest('/roast', {
        method: 'POST',
        headers: { 'Content-Type': 'application/json', ...idempotencyKey(id) },
        body: JSON.stringify(body),
        signal: signal ?? null,
      })
    // Only the description of the work goes through `forActiveAccount`; the request sends `body`
    // as it stands.
    return retainedOperation('roast', forActiveAccount(body), operationId, call, { stream: true })
  },
  roastUploadPdf: (
    file: File,
    model?: string | null,
    preset?: string | null,
    operationId?: string | null,
    signal?: AbortSignal,
  ): Promise<Response> => {
    const body = new FormData()
    body.append('file', file)
    // Empty values are left out because a form turns null into the text "null".
    if (model) body.append('model', model)
    if (preset) body.append('preset', preset)
    // No content type is set here, unlike in `roastResume`: the platform adds it for a form,
    // together with the boundary that separates the parts.
    const call = (id: string) =>
      sseRequest('/roast/upload', {
        method: 'POST',
        headers: idempotencyKey(id),
        body,
        signal: signal ?? null,
      })
    // Describes the work by the same values as the form. A missing and an empty model both become
    // null here, just as the form omits both.
    const work = { file, model: model || null, preset: preset || null }
    return retainedOperation('roast-upload', work, operationId, call, { stream: true })
  },
  getRoastPresets: (context?: CallContext) =>
    get<{ presets?: RoastPreset[]; default?: string | null }>('/roast/presets', context),
  getRoastHistory: async (offset = 0) =>
    listAnswer(
      await get<{ items?: RoastHistoryItem[]; has_more?: boolean }>(`/roast/history${query({ offset })}`),
    ),
  // The review itself is typed only here; entries of the history list have at most a snippet of
  // the resume.
  getRoastHistoryDetail: (id: number | string) =>
    get<{ item?: RoastHistoryItem & { roast_result?: string | null } }>(path`/roast/history/${id}`),

  // `[]` for the required sections is sent as null, while `['skills']` goes out unchanged.
  rewritePreview: (
    resumeText?: string | null,
    model?: string | null,
    resumeUrl?: string | null,
    requiredSections?: ResumeSectionKey[] | null,
  ) =>
    exchange<RewritePlan>(
      'POST',
      '/rewrite/preview',
      {
        resume_text: resumeText || null,
        model: model || null,
        resume_url: resumeUrl || null,
        required_sections: listOrNull(requiredSections),
      },
      { timeoutMs: timeoutFor('/rewrite/preview') },
    ),
  // Asks only for the previous texts, without a new proposal.
  rewritePreviewPrevious: (sectionKeys?: ResumeSectionKey[] | null, resumeUrl?: string | null) =>
    exchange<Envelope & { previous?: ResumeSections | null }>(
      'POST',
      '/rewrite/preview/previous',
      { section_keys: listOrNull(sectionKeys), resume_url: resumeUrl || null },
      { timeoutMs: timeoutFor('/rewrite/preview/previous') },
    ),
  // `experience` needs an entry for each job, in place. To change only the second of three jobs,
  // send null, then an object with the new `description`, then null.
  rewriteApply: (sections: ResumeSections, model?: string | null, resumeUrl?: string | null) =>
    exchange<RewriteResult>(
      'POST',
      '/rewrite/apply',
      { sections, model: model || null, resume_url: resumeUrl || null },
      { timeoutMs: timeoutFor('/rewrite/apply') },
    ),
  resumeUndoStatus: () =>
    get<{ can_undo?: boolean; snapshot_id?: number | string | null }>('/resume/undo/status'),
  // Null, 0 and an empty text all become undefined, which JSON leaves out, so the request then
  // names no snapshot.
  resumeUndo: (snapshotId?: number | string | null) =>
    exchange<Envelope>(
      'POST',
      '/resume/undo',
      { snapshot_id: snapshotId || undefined },
      { timeoutMs: timeoutFor('/resume/undo') },
    ),

  resumeHistory: async () =>
    listAnswer(await get<{ snapshots?: ResumeHistorySnapshot[] }>('/resume-history')),
  // The name given to `timeoutFor` is a fixed key without the id, not the address: snapshot 12
  // posts to `/resume-history/12/restore`.
  resumeHistoryRestore: (snapshotId: number | string) =>
    exchange<Envelope>(
      'POST',
      path`/resume-history/${snapshotId}/restore`,
      {},
      { timeoutMs: timeoutFor('/resume-history/restore') },
    ),
}
