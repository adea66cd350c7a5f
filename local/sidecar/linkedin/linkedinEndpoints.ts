/*
 * Registers routes that read and replace the user's LinkedIn schedule and cover letter, list the
 * saved form snapshots, and send one of them to the service as feedback. Each PUT checks the body
 * first, then replaces the stored object as a whole and saves, so a refused request leaves the old
 * settings in place. Snapshots come from the sidecar's folder, and the report goes out with the
 * session's token.
 */
import { flag, listOf, nullable, oneOf, optional, record, text, whole } from '../../shared/fields'
import type { Router } from '../../shared/http'
import { callService } from '../account/serviceApi'
import { readBody, refuse } from '../body'
import { applyParams } from '../runs/runShapes'
import type { Sidecar } from '../Sidecar'
import type { LinkedInSchedule } from '../state/UserState'
import { listSnapshots, readScreenshot } from './formSnapshots'

const REPORT_TIMEOUT_MS = 15_000

/** LinkedIn's schedule, its cover letter, and the snapshots of forms that could not be filled. */
export function linkedinEndpoints(routes: Router, sidecar: Sidecar): void {
  const schedule = () => {
    const { schedule } = sidecar.user
    return { ...schedule, resume_path: schedule.params?.resume_path ?? null }
  }

  routes
    .on('GET', '/linkedin/schedule', schedule)
    .on('PUT', '/linkedin/schedule', (call) => {
      const body = readBody(call, {
        enabled: flag(),
        time: text(),
        days: listOf(whole(0, 6)),
        params: optional(nullable(record())),
      })
      // Duplicate days are dropped and the rest sorted: [3, 1, 3] becomes [1, 3]. The default sort
      // compares as text, which is right only because days are single digits. Params stay null
      // unless the schedule is enabled, so disabling it drops the earlier ones.
      const next: LinkedInSchedule = { ...body, params: null, days: [...new Set(body.days)].sort() }
      if (body.enabled) {
        // The hour needs two digits: 09:05 passes, 9:05 and 24:00 don't. A disabled schedule skips
        // these checks.
        if (!/^([01]\d|2[0-3]):[0-5]\d$/.test(body.time)) throw refuse(422, 'invalid_time')
        if (!body.days.length) throw refuse(422, 'no_days')
        // The params are checked as if they were the body of a request of their own. A refusal
        // here comes before the assignment below, so the old schedule survives.
        next.params = readBody({ ...call, body: body.params }, applyParams)
      }
      sidecar.user.schedule = next
      sidecar.save()
      return schedule()
    })
    .on('GET', '/linkedin/cover-letter', () => sidecar.user.linkedinLetter)
    .on('PUT', '/linkedin/cover-letter', (call) => {
      const letter = readBody(call, { mode: oneOf('ai', 'fixed', 'off'), fixed_cover_letter: text() })
      if (letter.mode === 'fixed' && !letter.fixed_cover_letter.trim())
        throw refuse(422, 'empty_cover_letter')
      sidecar.user.linkedinLetter = letter
      sidecar.save()
      return { ok: true }
    })
    .on('GET', '/linkedin/diagnostics', () => listSnapshots(sidecar.folder))
    .on('POST', '/linkedin/diagnostics/report', async (call) => {
      const { name, app_version: version } = readBody(call, { name: text(), app_version: optional(text()) })
      const token = sidecar.session.token()
      const screenshot = readScreenshot(sidecar.folder, name)
      if ('problem' in screenshot) {
        throw screenshot.problem === 'missing'
          ? refuse(404, 'snapshot_not_found')
          : refuse(413, 'snapshot_too_large')
      }
      const answer = await callService(sidecar.apiOrigin, '/feedback', {
        token,
        method: 'POST',
        timeoutMs: REPORT_TIMEOUT_MS,
        body: {
          source: 'linkedin_diagnostics',
          message: `Снимок формы LinkedIn: ${name}`,
          context: { name, app_version: version ?? null },
          screenshot: screenshot.image,
          request_id: crypto.randomUUID(),
        },
      })
      // Failures of the service come back as an ordinary answer with ok set to false, unlike the
      // refusals above, which are thrown.
      if (!answer) return { ok: false, error: 'network' }
      if (answer.status >= 400) return { ok: false, error: 'rejected' }
      const { id } = (answer.body ?? {}) as { id?: unknown }
      return { ok: true, ...(typeof id === 'number' ? { id } : {}) }
    })
}
