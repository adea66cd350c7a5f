/*
 * Drives an interview on the server that ends in a resume draft: a run is started, answered turn
 * by turn, and its draft is then edited, improved with suggestions, published and selected. Except
 * for the start and the search for the active run, the calls need the run's id, which comes from
 * the start's answer. Nothing is stored here; the state of the work is read back as a
 * `ResumeBuilderRun`. Starting, answering and suggesting go through `retainedOperation`, and the
 * id that it hands over becomes the idempotency key.
 */
import { AI_FAILURE_IS_FINAL, retainedOperation } from '@shared/api/retainedOperations'
import { timeoutFor } from '@shared/api/timeouts'
import { type CallContext, type Envelope, exchange, idempotencyKey, path } from './call'

export interface MonthYear {
  month: number
  year: number
}

export interface DraftExperience {
  company: string
  position: string
  start: MonthYear
  /** Null for the current job. */
  end: MonthYear | null
  description: string
}

export interface DraftEducation {
  institution: string
  faculty: string | null
  year: number | null
  level: 'secondary' | 'special' | 'unfinished' | 'higher' | 'bachelor' | 'master' | null
  level_confirmed: boolean
}

/** The resume in parts. Send it back whole, including what the page doesn't edit. */
export interface ResumeBuilderDraft {
  title: string
  salary: { amount: number; currency: 'RUR' } | null
  skills: string[]
  about: string
  experience: DraftExperience[]
  no_experience: boolean
  education: DraftEducation[]
  /**
   * Typed as unknown, so its fields can't be read without a check. Code that rebuilds a draft must
   * copy it over.
   */
  personal?: unknown
}

/** A question of the interview, or the finished draft. */
export interface InterviewTurn {
  /**
   * The type doesn't tie the other fields to this one: even for "draft", check that `draft` is
   * there.
   */
  kind: 'question' | 'draft'
  text?: string
  hint?: string | null
  /** The draft field that the question is about. */
  field?: string | null
  draft?: ResumeBuilderDraft | null
}

export interface ResumeBuilderProgress {
  step: string
  message?: string | null
  progress?: number
}

export interface ResumeBuilderRun {
  id: number
  /** "interviewing", "drafted", "publishing" or "published"; any other value means that it failed. */
  status: string
  target_role?: string
  model?: string | null
  draft?: ResumeBuilderDraft | null
  transcript?: { role: string; text: string }[] | null
  error_code?: string | null
  progress?: ResumeBuilderProgress | null
  hh_resume_hash?: string | null
  hh_resume_url?: string | null
}

export interface ResumeBuilderDraftError {
  /** The field's path in the draft, with points. */
  loc: string
  type: string
}

/**
 * The key that is present tells the three cases apart. The flags admit only true, so leave a key
 * out instead of setting it to false.
 */
export type ResumeBuilderAnswer = ({ answer: string } | { skip: true } | { finish: true }) & {
  model?: string | null
}

/**
 * `target` decides what else is required: a section needs the whole draft, a job also needs its
 * index, and an answer needs only the question.
 */
export type ResumeBuilderSuggestion = (
  | { target: 'title' | 'skills' | 'about'; draft: ResumeBuilderDraft }
  | { target: 'experience'; draft: ResumeBuilderDraft; index: number }
  | { target: 'answer'; question: string }
) & { model?: string | null }

export const resumeBuilderEndpoints = {
  resumeBuilderStart: (
    payload: { target_role: string; model?: string | null },
    operationId?: string | null,
  ) => {
    const call = (id: string) =>
      exchange<Envelope & { run_id?: number; model?: string | null; turn?: InterviewTurn }>(
        'POST',
        '/resume-builder/runs',
        payload,
        { headers: idempotencyKey(id), timeoutMs: timeoutFor('/resume-builder/runs') },
      )
    return retainedOperation('resume-builder-start', payload, operationId, call, AI_FAILURE_IS_FINAL)
  },
  /** `questionNumber` distinguishes equal answers to different questions. */
  resumeBuilderTurn: (
    runId: number,
    payload: ResumeBuilderAnswer,
    operationId?: string | null,
    questionNumber?: number,
  ) => {
    // The timeout is looked up by the route's pattern, but the request carries the real id: run 7
    // posts to `/resume-builder/runs/7/turn`.
    const call = (id: string) =>
      exchange<Envelope & { turn?: InterviewTurn; asked?: number | null; max?: number }>(
        'POST',
        path`/resume-builder/runs/${runId}/turn`,
        payload,
        { headers: idempotencyKey(id), timeoutMs: timeoutFor('/resume-builder/runs/:id/turn') },
      )
    // `questionNumber` isn't sent; it only describes the work. Two skips in run 7 have the same
    // payload, but with numbers 2 and 3 they are different work.
    const work = { runId, payload, questionNumber }
    return retainedOperation('resume-builder-turn', work, operationId, call, AI_FAILURE_IS_FINAL)
  },
  // A GET has no body, so undefined holds that place and `context` lands in the options.
  resumeBuilderRun: (runId: number, context?: CallContext) =>
    exchange<Envelope & { run?: ResumeBuilderRun | null }>(
      'GET',
      path`/resume-builder/runs/${runId}`,
      undefined,
      context,
    ),
  resumeBuilderActive: (context?: CallContext) =>
    exchange<Envelope & { run?: ResumeBuilderRun | null }>(
      'GET',
      '/resume-builder/runs/active',
      undefined,
      context,
    ),
  resumeBuilderUpdateDraft: (runId: number, draft: ResumeBuilderDraft) =>
    exchange<Envelope & { draft?: ResumeBuilderDraft; errors?: ResumeBuilderDraftError[] }>(
      'PUT',
      path`/resume-builder/runs/${runId}/draft`,
      { draft },
    ),
  resumeBuilderSuggest: (runId: number, payload: ResumeBuilderSuggestion, operationId?: string | null) => {
    const call = (id: string) =>
      exchange<Envelope & { text?: string | null }>(
        'POST',
        path`/resume-builder/runs/${runId}/suggest`,
        payload,
        { headers: idempotencyKey(id), timeoutMs: timeoutFor('/resume-builder/runs/:id/suggest') },
      )
    // The payload includes any draft sent with it, so the same target after an edit is different
    // work.
    const work = { runId, payload }
    return retainedOperation('resume-builder-suggest', work, operationId, call, AI_FAILURE_IS_FINAL)
  },
  /** Starts publishing; poll `resumeBuilderRun` for the outcome. */
  resumeBuilderPublish: (runId: number) =>
    exchange<Envelope>('POST', path`/resume-builder/runs/${runId}/publish`),
  resumeBuilderSelectResume: (runId: number) =>
    exchange<Envelope>('POST', path`/resume-builder/runs/${runId}/select-resume`),
}
