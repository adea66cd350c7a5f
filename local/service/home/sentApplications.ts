import { oneOf, text } from '../../shared/fields'
import { countEmployers } from '../accounts/countEmployers'
import type { Activity } from '../accounts/HhAccounts'
import type { Clock } from '../clock'
import { type Endpoint, endpoint } from '../http/endpoint'

const DAY_MS = 24 * 60 * 60 * 1000

/** An application that the sidecar on the user's computer sent. */
export interface SentApplication {
  platform: 'hh' | 'linkedin' | 'avito'
  title: string
  employer: string
  url: string
  /** ISO time. */
  sent_at: string
  /** The HH account that was active at that time. */
  accountId: number | null
}

export function sentApplicationEndpoints(): Endpoint[] {
  return [
    endpoint('POST /agent/applications', {
      body: {
        platform: oneOf('hh', 'linkedin', 'avito'),
        title: text({ min: 1 }),
        employer: text(),
        url: text({ min: 1 }),
        sent_at: text({ pattern: /^\d{4}-\d\d-\d\dT[\d:.]+Z$/ }),
      },
      answer: ({ body }, { hhAccounts, usedElsewhere, sentApplications }) => {
        // The sidecar repeats a report whose answer was lost.
        if (sentApplications.some(({ url }) => url === body.url)) return { ok: true }
        sentApplications.push({ ...body, accountId: hhAccounts.active?.id ?? null })
        if (body.platform === 'hh' && hhAccounts.active) hhAccounts.active.used += 1
        else usedElsewhere[body.platform] += 1
        return { ok: true }
      },
    }),
  ]
}

/** Adds the applications that sidecars sent to an account's activity. */
export function withSent(activity: Activity, sent: SentApplication[], clock: Clock): Activity {
  const daily = [...activity.daily]
  const today = Math.floor(clock.now() / DAY_MS)
  for (const { sent_at: at } of sent) {
    const index = daily.length - 1 - (today - Math.floor(Date.parse(at) / DAY_MS))
    if (daily[index] !== undefined) daily[index] += 1
  }
  return {
    ...activity,
    daily,
    funnel: { ...activity.funnel, sent: activity.funnel.sent + sent.length },
    employers: countEmployers(
      activity.employers,
      sent.map(({ employer }) => employer),
    ),
  }
}
