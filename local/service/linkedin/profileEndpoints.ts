/*
 * Answers three requests about a LinkedIn profile: an audit of its text, new variants of one
 * section, and a profile made from a resume. Each checks its input, waits on the clock as if a
 * model were working, and returns what the neighbouring modules compute. Nothing is stored on the
 * person. The audit and the import can refuse, with `ok: false` and an error code, and do so
 * before the wait.
 */
import { listOf, nullable, oneOf, optional, text, whole } from '../../shared/fields'
import type { Clock } from '../clock'
import { type Endpoint, endpoint } from '../http/endpoint'
import { auditProfile } from './audit'
import { profileOfDraft, RESUME_PROFILES } from './profileDrafts'
import { rewriteSection } from './rewrites'

const AUDIT_MS = 1500
const REWRITE_MS = 600
const IMPORT_MS = 1500
/** A shorter resume says too little for a profile. */
const LEAST_RESUME = 80

/**
 * One limit for the profile and resume texts of all three requests. Texts that are too short are
 * left to the answers, which have their own error codes for them.
 */
const profileText = () => text({ max: 50_000 })
const model = () => nullable(text({ max: 100 }))

/** What the AI makes of a LinkedIn profile. The sidecar reads and writes the profile itself. */
export function linkedinProfileEndpoints(clock: Clock): Endpoint[] {
  return [
    endpoint('POST /linkedin-audit', {
      operation: true,
      body: { profile_text: profileText(), model: model() },
      answer: async ({ body }) => {
        // Null when fewer than 80 characters remain after trimming.
        const audit = auditProfile(body.profile_text)
        if (!audit) return { ok: false, error: 'profile_too_short' }
        await clock.pause(AUDIT_MS)
        return { ok: true, audit }
      },
    }),
    endpoint('POST /linkedin-content', {
      body: {
        section: oneOf('headline', 'about', 'experience', 'skills'),
        profile_text: profileText(),
        focus_keywords: listOf(text()),
        model: model(),
      },
      answer: async ({ body }) => {
        // No refusal is needed here: even an empty text yields variants, because missing parts
        // have default words.
        await clock.pause(REWRITE_MS)
        return { ok: true, variants: rewriteSection(body.section, body.profile_text, body.focus_keywords) }
      },
    }),
    endpoint('POST /linkedin-import/extract', {
      operation: true,
      body: {
        resume_text: optional(profileText()),
        builder_run_id: optional(whole(1)),
        lang: oneOf('en', 'ru'),
        model: optional(model()),
      },
      answer: async ({ body }, { builderRuns, hhAccounts }) => {
        const { resume_text: resume = '', builder_run_id: runId, lang } = body
        // The builder run comes first: when both are sent, `resume_text` is ignored.
        if (runId !== undefined) {
          // Only this person's runs are searched. An unknown run and one without a draft give the
          // same error.
          const draft = builderRuns.find(({ id }) => id === runId)?.draft
          if (!draft) return { ok: false, error: 'builder_draft_missing' }
          await clock.pause(IMPORT_MS)
          return { ok: true, profile: profileOfDraft(draft, lang), source: 'builder' }
        }
        // Without a text, the service uses the resume that it has stored.
        const isReadable = resume.trim()
          ? resume.trim().length >= LEAST_RESUME
          : hhAccounts.active?.resumes.length
        // The value may be a boolean, a count or undefined, so no active account and an account
        // without resumes both fail. A text of 79 characters fails even when resumes are stored,
        // while one of spaces alone falls back to them.
        if (!isReadable) return { ok: false, error: 'resume_too_short' }
        await clock.pause(IMPORT_MS)
        // The text decides only whether the import succeeds and what `source` says; the profile
        // depends on `lang` alone.
        return { ok: true, profile: RESUME_PROFILES[lang], source: resume.trim() ? 'text' : 'server' }
      },
    }),
  ]
}
