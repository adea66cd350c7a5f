/*
 * Exposes a person's single current run to the window: one request starts it, and the others poll
 * it, cancel it or deal with its captcha. The run advances when it is asked, so polling is also
 * what moves it on.
 */
import { text, whole } from '../../shared/fields'
import type { Clock } from '../clock'
import { type Endpoint, endpoint, refuse } from '../http/endpoint'
import type { Market } from '../vacancies/Market'
import { startRun } from './startRun'
import { vacanciesToApply } from './vacanciesToApply'

/** Runs on the server: start, status, cancellation and captcha. */
export function runEndpoints(market: Market, clock: Clock): Endpoint[] {
  return [
    endpoint('POST /apply', {
      operation: true,
      body: { query: text({ min: 1, max: 1000 }), target_vacancies: whole(1, 100) },
      answer: ({ body: { query, target_vacancies: target } }, person) => {
        const { active } = person.hhAccounts
        const vacancies = vacanciesToApply(person, active, market, query, { ...active?.filters })
        return startRun(person, clock, { query, target, vacancies })
      },
    }),
    endpoint('GET /apply/status', {
      answer: (_, { run }) => run?.status() ?? { state: 'unknown', progress: 0, message: null, stats: null },
    }),
    endpoint('POST /apply/cancel', {
      answer: (_, { run }) => {
        run?.cancel()
        return { ok: true }
      },
    }),
    endpoint('GET /captcha', {
      answer: (_, { run }) => {
        // Asking for the picture also marks the captcha as seen; a run whose captcha goes unasked
        // for over four minutes ends as failed.
        const frame = run?.captchaFrame()
        return frame
          ? { has_captcha: true, image_base64: frame.image, frame_id: frame.id }
          : { has_captcha: false, image_base64: null, frame_id: null }
      },
    }),
    endpoint('POST /captcha', {
      body: { answer: text({ min: 1, max: 200 }), frame_id: text({ max: 100 }) },
      answer: ({ body }, { run }) => {
        // The 409 means there is no run, no captcha, or a newer picture. A wrong answer to the
        // current picture still gets `ok: true`; the status then shows `captcha_rejected`.
        if (!run?.answerCaptcha(body.answer, body.frame_id)) throw refuse(409, 'captcha_frame_changed')
        return { ok: true }
      },
    }),
  ]
}
