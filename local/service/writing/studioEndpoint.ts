/*
 * Answers the request for LinkedIn texts. The body is checked against the declared fields, the
 * active resume joins the sources if asked for, and the total length is limited. After a pause
 * that depends on the action, `resultOf` hands the brief to the matching writer function.
 */
import { flag, listOf, oneOf, optional, record, text } from '../../shared/fields'
import type { Clock } from '../clock'
import { type Endpoint, endpoint } from '../http/endpoint'
import type { Person } from '../people'
import { findResume, wholeText } from '../resume/resumeText'
import {
  type Brief,
  type Instruction,
  makePosts,
  proposeIdeas,
  proposeOutline,
  rewriteText,
  writeText,
} from './studioWriter'

/**
 * Counts the text of all sources together, with the resume.
 */
const MAX_SOURCES_LENGTH = 20_000
/** Long enough to go on writing while the AI works. */
const THINKING_MS = { ideas: 2500, outline: 2500, draft: 5000, rewrite: 4000, repurpose: 5000 }

interface Source {
  id: string
  kind: string
  label: string
  text: string
}

/**
 * Gives null when there is no resume to find, which the endpoint reports as `resume_unavailable`.
 */
function resumeSource({ hhAccounts }: Person): Source | null {
  const resume = findResume(hhAccounts.active, null)
  if (!resume) return null
  return {
    id: crypto.randomUUID(),
    kind: 'resume',
    label: `Резюме: ${resume.title}`,
    text: wholeText(resume),
  }
}

/**
 * The actions are the keys of `THINKING_MS`, so a new action needs a pause there and a case here.
 */
function resultOf(body: Brief & { action: keyof typeof THINKING_MS; instruction?: Instruction }) {
  switch (body.action) {
    case 'ideas':
      return proposeIdeas(body)
    case 'outline':
      return proposeOutline(body)
    case 'draft':
      return writeText(body)
    case 'rewrite':
      // The instruction is optional in the request; a rewrite without one clarifies.
      return rewriteText(body, body.instruction ?? 'clarify')
    case 'repurpose':
      return makePosts(body)
  }
}

/** Texts for LinkedIn, written from the author's facts. */
export function studioEndpoint(clock: Clock): Endpoint {
  return endpoint('POST /linkedin-writing/generate', {
    body: {
      request_id: text({ min: 1, max: 100 }),
      action: oneOf('ideas', 'outline', 'draft', 'rewrite', 'repurpose'),
      instruction: optional(oneOf('shorten', 'clarify', 'tone')),
      format: oneOf('article', 'post'),
      language: oneOf('ru', 'en'),
      tone: oneOf('professional', 'personal', 'analytical'),
      topic: text({ max: 300 }),
      audience: text({ max: 600 }),
      goal: text({ max: 600 }),
      style_sample: text({ max: 3000 }),
      sources: listOf(record()),
      outline: text({ max: 4000 }),
      current_text: text({ max: 20_000 }),
      include_active_resume: flag(),
    },
    answer: async ({ body }, person) => {
      // The field check only knows a list of records, so the cast asserts the shape of each source
      // without testing it.
      const sources = body.sources as unknown as Source[]
      if (body.include_active_resume) {
        const resume = resumeSource(person)
        if (!resume) return { ok: false, error: 'resume_unavailable' }
        // Added before the length is checked: sources of 19,000 characters and a resume of 1,500
        // are refused together.
        sources.push(resume)
      }
      if (sources.reduce((sum, source) => sum + source.text.length, 0) > MAX_SOURCES_LENGTH) {
        return { ok: false, error: 'input_too_long' }
      }
      // Refusals have returned by now, so only a request that gets a text waits.
      await clock.pause(THINKING_MS[body.action])
      const { request_id, action } = body
      // The sources, with any resume added, go both to the writer and back to the caller.
      return { ok: true, request_id, action, used_sources: sources, result: resultOf({ ...body, sources }) }
    },
  })
}
