/*
 * Plays the AI's part in interview training with ready-made words and pauses of the clock. Both
 * requests keep their state in the person's `interviews`: the applications that already have
 * questions and the number of answers judged. Expected failures come back as `ok: false` with an
 * error code, before any pause.
 */
import { text, whole } from '../../shared/fields'
import type { Clock } from '../clock'
import { type Endpoint, endpoint } from '../http/endpoint'
import { feedbackOn, questionsFor } from './interviewWords'

const WRITING_MS = 3500
const READING_MS = 2500
/** The daily limit; no run of this service lasts longer than a day. */
const MAX_FEEDBACK = 30

/** The AI writes questions for an interview, keeps them, and judges the user's answers. */
export function interviewEndpoints(clock: Clock): Endpoint[] {
  return [
    endpoint('POST /interview/prep', {
      operation: true,
      body: { application_id: whole(1) },
      answer: async ({ body }, { applications, interviews }) => {
        // Searches this person's applications only, so another user's id counts as not found.
        const application = applications.find(({ id }) => id === body.application_id)
        if (!application) return { ok: false, error: 'application_not_found' }
        const { id, vacancy_title: title, employer } = application
        if (!title) return { ok: false, error: 'vacancy_required' }
        // Only the first request for an application waits. Later ones build the same questions
        // again from the title and employer.
        if (!interviews.prepared.has(id)) await clock.pause(WRITING_MS)
        interviews.prepared.add(id)
        return { ok: true, vacancy_title: title, questions: questionsFor(title, employer) }
      },
    }),
    endpoint('POST /interview/feedback', {
      operation: true,
      body: { question: text({ min: 1 }), answer: text({ min: 20 }), vacancy_title: text() },
      answer: async ({ body }, { interviews }) => {
        // Counts from 0 to 29 pass, so the 31st request is refused. The count rises before the
        // pause, so a request still waiting is already included.
        if (interviews.feedbacks >= MAX_FEEDBACK) return { ok: false, error: 'limit_reached' }
        interviews.feedbacks++
        await clock.pause(READING_MS)
        return { ok: true, feedback: feedbackOn(body.answer) }
      },
    }),
  ]
}
