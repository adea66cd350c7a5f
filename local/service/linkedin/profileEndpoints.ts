import { listOf, nullable, oneOf, text } from '../../shared/fields'
import type { Clock } from '../clock'
import { type Endpoint, endpoint } from '../http/endpoint'
import { auditProfile } from './audit'
import { rewriteSection } from './rewrites'

const AUDIT_MS = 2200
const REWRITE_MS = 1200

const profileText = () => text({ max: 50_000 })
const model = () => nullable(text({ max: 100 }))

/** What the AI makes of a LinkedIn profile. The sidecar reads and writes the profile itself. */
export function linkedinProfileEndpoints(clock: Clock): Endpoint[] {
  return [
    endpoint('POST /linkedin-audit', {
      operation: true,
      body: { profile_text: profileText(), model: model() },
      answer: async ({ body }) => {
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
        await clock.pause(REWRITE_MS)
        return { ok: true, variants: rewriteSection(body.section, body.profile_text, body.focus_keywords) }
      },
    }),
  ]
}
