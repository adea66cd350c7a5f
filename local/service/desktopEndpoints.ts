/*
 * Answers the desktop app's requests about its version and introduction, and takes in its usage
 * events and error reports. Completing the introduction sets a flag on the person, which the state
 * request reads back along with the linked accounts, the run and the applications. Events and
 * error reports are checked against their fields and then dropped, so nothing can be read back
 * later. The version answer is the live `service.release` object, so a change through the control
 * routes shows at once.
 */
import { anything, oneOf, optional, text } from '../shared/fields'
import { type Endpoint, endpoint, openEndpoint } from './http/endpoint'
import type { Service } from './Service'

/** The known usage events. All others are ignored, and the answer says so. */
const USAGE_EVENTS = new Set([
  'onboarding_shown',
  'onboarding_done',
  'onboarding_skip',
  'apply_checklist_shown',
  'apply_checklist_cta',
  'apply_settings_opened',
  'apply_settings_section_opened',
  'apply_settings_culprit_opened',
  'apply_settings_saved',
  'manual_hh_action_shown',
  'manual_hh_action_opened',
])

/** The minimum version, the introduction, usage events and error reports. */
export function desktopEndpoints(service: Service): Endpoint[] {
  return [
    openEndpoint('GET /health', { anyClient: true, answer: () => ({ status: 'ok' }) }),
    openEndpoint('GET /desktop/min-version', { answer: () => service.release }),
    endpoint('GET /onboarding/state', {
      answer: (_, { introDone, hhAccounts, run, applications }) => {
        const applied = Boolean(run) || applications.length > 0
        // The account comes first: a person with three applications but no active account still
        // gets `connect_hh`. With an active account, a run or one application gives `done`,
        // otherwise `first_apply`.
        const nextStep = hhAccounts.active ? (applied ? 'done' : 'first_apply') : 'connect_hh'
        return { desktop_wizard_done: introDone, first_apply: applied, next_step: nextStep }
      },
    }),
    endpoint('POST /onboarding/desktop/complete', {
      answer: (_, person) => {
        person.introDone = true
        return { ok: true }
      },
    }),
    endpoint('POST /track/event', {
      body: { event: text({ min: 1, max: 100 }), metadata: optional(anything()) },
      answer: ({ body }) => (USAGE_EVENTS.has(body.event) ? { ok: true } : { ok: true, ignored: true }),
    }),
    openEndpoint('POST /track/client-error', {
      body: {
        kind: text({ min: 1, max: 100 }),
        message: text({ max: 500 }),
        info: optional(text()),
        path: optional(text()),
        stack: optional(text({ max: 4000 })),
        app: oneOf('desktop'),
        build: optional(text({ max: 40 })),
      },
      answer: () => ({ ok: true }),
    }),
  ]
}
