/*
 * Takes in reports of applications that were sent from the user's computer and adds them to the
 * same `applications` list that the service keeps for the user. The vacancy's URL identifies a
 * report, so the first one with a given URL wins and later ones change nothing.
 */
import { oneOf, text } from '../../shared/fields'
import { addApplication } from '../applications/addApplication'
import { type Endpoint, endpoint } from '../http/endpoint'

/** Reports of the sidecar on the user's computer. */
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
      answer: ({ body }, { hhAccounts: { active }, applications }) => {
        // The sidecar repeats a report whose answer was lost.
        if (applications.some(({ vacancy_url: url }) => url === body.url)) return { ok: true }
        // Only HH applications are tied to an account, the one active when the report arrives;
        // without one the ID is null.
        addApplication(applications, {
          accountId: body.platform === 'hh' ? (active?.id ?? null) : null,
          platform: body.platform,
          vacancy_url: body.url,
          vacancy_title: body.title,
          employer: body.employer,
          applied_at: body.sent_at,
        })
        return { ok: true }
      },
    }),
  ]
}
