import type { RequestOptions } from '@shared/api/request'
import { retainedOperation } from '@shared/api/retainedOperations'
import { timeoutFor } from '@shared/api/timeouts'
import { type Envelope, exchange, idempotencyKey } from './call'

/** The findings of a profile review. Any of them may be missing. */
export interface LinkedInAuditResult {
  score?: number | null
  headline?: { suggested?: string; reason?: string } | null
  keywords?: { missing?: string[]; weak?: string[] } | null
  about?: { issues?: string[]; suggested_opening?: string } | null
  skills?: { missing?: string[]; reorder?: string[] } | null
  open_to_work?: string | null
  completeness?: { item: string; done?: boolean; hint?: string | null }[] | null
}

export type LinkedInSection = 'headline' | 'about' | 'experience' | 'skills'

export interface LinkedInPosition {
  title: string
  company: string
  period: string
  location: string
  description: string
}

export interface LinkedInEducation {
  school: string
  degree: string
  field: string
  period: string
}

export interface LinkedInLanguage {
  name: string
  level: string
}

/** A LinkedIn profile written from a resume. */
export interface LinkedInProfileDraft {
  headline: string
  about: string
  /** The current job comes first. */
  experience?: LinkedInPosition[]
  skills: string[]
  education: LinkedInEducation[]
  languages: LinkedInLanguage[]
}

interface LinkedInImportAnswer extends Envelope {
  profile?: LinkedInProfileDraft | null
  can_apply?: boolean
  /** "server" for the stored resume, "builder" for a draft of the resume builder. */
  source?: string | null
}

/** Facts for writing a text. */
export interface WritingSource {
  id: string
  kind: string
  label: string
  text: string
}

interface WritingIdea {
  title: string
  angle: string
}

/** A statement that the author should check. */
interface WritingReviewItem {
  text: string
  reason: string
}

interface WritingText {
  title: string
  body_markdown: string
  review_items: WritingReviewItem[]
}

export type WritingAction = 'ideas' | 'outline' | 'draft' | 'rewrite' | 'repurpose'

export interface WritingGenerateRequest {
  request_id: string
  action: WritingAction
  /** Only for a rewrite. */
  instruction?: 'shorten' | 'clarify' | 'tone'
  format: string
  language: string
  tone: string
  topic: string
  audience: string
  goal: string
  style_sample: string
  sources: WritingSource[]
  outline: string
  current_text: string
  include_active_resume: boolean
}

/** `request_id` and `action` are those of the request. The fields of `result` depend on the action. */
export interface WritingGenerateResponse extends Envelope {
  request_id?: string
  action?: string
  used_sources?: WritingSource[] | null
  result?:
    | (Partial<WritingText> & {
        ideas?: WritingIdea[]
        sections?: { heading: string; points: string[] }[]
        posts?: WritingText[]
      })
    | null
}

/** The server writes texts for LinkedIn; the sidecar puts them there. */
export const linkedinEndpoints = {
  linkedinAudit: (profileText: string, model?: string | null, operationId?: string | null) => {
    const body = { profile_text: profileText, model: model || null }
    return retainedOperation('linkedin-audit', body, operationId, (id) =>
      exchange<Envelope & { audit?: LinkedInAuditResult | null }>('POST', '/linkedin-audit', body, {
        headers: idempotencyKey(id),
        timeoutMs: timeoutFor('/linkedin-audit'),
      }),
    )
  },
  linkedinContent: (
    section: LinkedInSection,
    profileText: string,
    focusKeywords?: string[] | null,
    model?: string | null,
  ) =>
    exchange<Envelope & { variants?: string[] }>(
      'POST',
      '/linkedin-content',
      { section, profile_text: profileText, focus_keywords: focusKeywords ?? [], model: model || null },
      { timeoutMs: timeoutFor('/linkedin-content') },
    ),
  linkedinWriting: (body: WritingGenerateRequest, context: RequestOptions = {}) =>
    exchange<WritingGenerateResponse>('POST', '/linkedin-writing/generate', body, {
      ...context,
      timeoutMs: timeoutFor('/linkedin-writing/generate'),
    }),
  /** With an empty text, the server uses the active resume. */
  linkedinImportExtract: (
    resumeText: string,
    lang: 'en' | 'ru',
    model?: string | null,
    operationId?: string | null,
  ) =>
    extractProfile('linkedin-import', { resume_text: resumeText, lang, model: model || null }, operationId),
  linkedinImportFromBuilder: (runId: number, lang: 'en' | 'ru') =>
    extractProfile('linkedin-import-builder', { builder_run_id: runId, lang }),
}

function extractProfile(scope: string, body: object, operationId?: string | null) {
  return retainedOperation(scope, body, operationId, (id) =>
    exchange<LinkedInImportAnswer>('POST', '/linkedin-import/extract', body, {
      headers: idempotencyKey(id),
      timeoutMs: timeoutFor('/linkedin-import/extract'),
    }),
  )
}
