/*
 * Shows sent applications by stage and records changes of their outcome. Reading goes through
 * sentOf, which limits it to the active HH account and to applications of no account, and then
 * through cardOf, which cuts them down to the fields of a card. Both ways of changing an outcome
 * end in move, which keeps the previous answer; the user's change is taken as it is, while the
 * sidecar's must first pass isNews. Whole stages are read page by page, held steady by as_of and
 * the context.
 */
import { listOf, nullable, oneOf, optional, record, text } from '../../shared/fields'
import type { Clock } from '../clock'
import { type Endpoint, endpoint, refuse } from '../http/endpoint'
import type { Person } from '../people'
import { countStages, shownApplications, type Stage } from './activityOf'
import type { Application, Outcome, StoredApplication } from './Application'

/**
 * The stages are the outcomes plus 'sent', which stands for an outcome of null and is never
 * stored.
 */
const STAGES = ['sent', 'viewed', 'invited', 'interview', 'offer', 'declined'] as const
const OUTCOMES = ['viewed', 'invited', 'interview', 'offer', 'declined'] as const
/** The funnel itself shows only so many applications of a stage. */
const CARDS_PER_STAGE = 60
/** The sidecar is asked about the newest applications. */
const MAX_OPEN = 120
/** The service looks at the job board by itself this often. */
const CHECK_EVERY_MS = 3 * 60 * 60 * 1000

/**
 * Query values arrive as text. The pattern admits no sign or fraction, so Number gives a whole
 * number from 0 up.
 */
const digits = () => optional(text({ pattern: /^\d+$/ }))
const time = () => optional(text({ pattern: /^\d{4}-\d\d-\d\dT/ }))

const stageOf = ({ outcome }: Application): Stage => outcome ?? 'sent'

const cardOf = (application: Application) => ({
  id: application.id,
  vacancy_title: application.vacancy_title,
  vacancy_url: application.vacancy_url,
  employer: application.employer,
  applied_at: application.applied_at,
  outcome: application.outcome,
  outcome_at: application.outcome_at,
  platform: application.platform,
  match_score: application.match_score,
})

const sentOf = (person: Person) => shownApplications(person).filter(({ status }) => status === 'applied')

/**
 * Without an active account session_id is left out altogether, and a request that names one is
 * then refused as belonging to another scope.
 */
const contextOf = ({ id, hhAccounts: { active } }: Person) => ({
  owner_id: id,
  ...(active ? { session_id: active.id } : {}),
})

/** What HH itself counts. It knows of an answer before the service does. */
function countersOf(applications: Application[]) {
  const { sent, viewed, invited, interview, offer, declined } = countStages(
    applications.filter(({ platform }) => platform === 'hh'),
  )
  // With 10 sent, 5 viewed, 2 invited, 1 interview, 1 offer and 4 declined, this gives invitation
  // 3, interview 1, hired 1, awaiting 15 and discard 4. The sum is 24, one more than the 23
  // applications.
  const known = {
    invitation: invited + 1,
    interview,
    hired: offer,
    awaiting: sent + viewed,
    discard: declined,
  }
  return { all: Object.values(known).reduce((sum, count) => sum + count, 0), ...known }
}

function syncOf({ hhAccounts: { active } }: Person, clock: Clock) {
  if (!active) return { session_valid: null, last_attempt_at: null, last_success_at: null }
  // Rounds down to a full step of three hours in UTC: at 14:20 the last check was at 12:00.
  const last = new Date(Math.floor(clock.now() / CHECK_EVERY_MS) * CHECK_EVERY_MS).toISOString()
  return { session_valid: active.valid, last_attempt_at: last, last_success_at: last }
}

function move(
  application: StoredApplication,
  outcome: Outcome | null,
  { byUser, clock }: { byUser: boolean; clock: Clock },
): void {
  // The old values must be read before they are overwritten below.
  const { outcome: before, outcome_at, movedByUser } = application
  // An application that was merely sent has no answer to keep, so its first answer leaves earlier
  // unset.
  if (before)
    application.earlier = [...(application.earlier ?? []), { outcome: before, outcome_at, movedByUser }]
  application.outcome = outcome
  application.outcome_at = new Date(clock.now()).toISOString()
  application.movedByUser = byUser
}

/** Whether a job board's answer is news: it never takes back what the user or the service already knows. */
function isNews(application: Application, outcome: Outcome): boolean {
  // News must stand further right in this list: viewed after sent counts, and so does declined
  // after invited, but not viewed after declined. Interview and offer are missing on purpose of
  // the comparison: indexOf gives -1 for them, so such a stage is never overwritten and such an
  // outcome is never accepted here.
  const order = ['sent', 'viewed', 'invited', 'declined']
  const known = order.indexOf(stageOf(application))
  return known >= 0 && known < order.indexOf(outcome)
}

/** The applications by what became of them. */
export function funnelEndpoints(clock: Clock): Endpoint[] {
  return [
    endpoint('GET /funnel', {
      answer: (_, person) => {
        const sent = sentOf(person)
        const cards = STAGES.map((stage) => [
          stage,
          sent
            .filter((application) => stageOf(application) === stage)
            .slice(0, CARDS_PER_STAGE)
            .map(cardOf),
        ])
        // The stage counts cover every sent application found, even where the cards stop at the
        // limit, so a count can exceed the number of its cards.
        return {
          stages: countStages(sent),
          cards: Object.fromEntries(cards) as Record<Stage, ReturnType<typeof cardOf>[]>,
          contacts: person.contacts,
          sync: syncOf(person, clock),
          platform_counters: person.hhAccounts.active && sent.length ? { stages: countersOf(sent) } : null,
          context: contextOf(person),
        }
      },
    }),
    endpoint('GET /funnel/stage', {
      query: {
        stage: oneOf(...STAGES),
        platform: optional(oneOf('hh', 'linkedin', 'avito')),
        applied_since: time(),
        applied_until: time(),
        as_of: time(),
        session_id: digits(),
        owner_id: digits(),
        offset: digits(),
        limit: digits(),
      },
      answer: ({ query }, person) => {
        const context = contextOf(person)
        // A scope the client doesn't name is accepted; one it names must equal the present one, or
        // pages of two accounts could be mixed in one list.
        const isSame = (given: string | undefined, own: number | undefined) =>
          given === undefined || Number(given) === own
        if (!isSame(query.owner_id, context.owner_id) || !isSame(query.session_id, context.session_id))
          throw refuse(409, 'scope_changed', 'Аккаунт сменился. Закрой список и открой его заново.')
        // The first request has no as_of and gets the present time, which the client sends back
        // with the following pages.
        const asOf = query.as_of ?? new Date(clock.now()).toISOString()
        const since = Date.parse(query.applied_since ?? '1970-01-01T00:00:00Z')
        const until = Date.parse(query.applied_until ?? '9999-01-01T00:00:00Z')
        const found = sentOf(person).filter((application) => {
          const at = Date.parse(application.applied_at)
          return (
            stageOf(application) === query.stage &&
            (!query.platform || application.platform === query.platform) &&
            at >= since &&
            at < until &&
            // Later ones would shift the pages.
            at <= Date.parse(asOf)
          )
        })
        const offset = Number(query.offset ?? 0)
        // The page size is 50 by default and 100 at most: offset 100 with limit 500 ends at 200,
        // and has_more is true if 230 were found.
        const end = offset + Math.min(100, Number(query.limit ?? 50))
        return {
          items: found.slice(offset, end).map(cardOf),
          total: found.length,
          has_more: end < found.length,
          as_of: asOf,
          ...context,
        }
      },
    }),
    endpoint('PATCH /applications/:id/outcome', {
      body: { outcome: nullable(oneOf(...OUTCOMES)) },
      // Looks through the applications of all the user's accounts, not just the active one. An
      // outcome of null puts the card back to sent.
      answer: ({ params, body }, { applications }) => {
        const application = applications.find(({ id }) => id === Number(params.id))
        if (!application) throw refuse(404, 'application_not_found', 'Этого отклика больше нет.')
        move(application, body.outcome, { byUser: true, clock })
        return { ok: true }
      },
    }),
    endpoint('PATCH /crm/contacts/:id', {
      body: { note: text({ max: 2000 }) },
      answer: ({ params, body }, { contacts }) => {
        const contact = contacts.find(({ id }) => id === Number(params.id))
        if (!contact) throw refuse(404, 'contact_not_found', 'Этого контакта больше нет.')
        contact.note = body.note
        return { ok: true }
      },
    }),
    /** Which applications the sidecar should look at on the job boards. */
    endpoint('GET /agent/open-applications', {
      // Applications with a view but no further answer stay open, since an invitation or a refusal
      // may still follow.
      answer: (_, person) => ({
        items: sentOf(person)
          .filter(({ outcome }) => outcome === null || outcome === 'viewed')
          .slice(0, MAX_OPEN)
          .map(({ id, platform, vacancy_url: url }) => ({ id, platform, url })),
      }),
    }),
    /** What the sidecar has found there. */
    endpoint('POST /agent/outcomes', {
      body: { outcomes: listOf(record()) },
      answer: ({ body }, { applications }) => {
        let applied = 0
        // The records are not checked field by field, so unknown ids and outcomes are skipped
        // without failing the rest. Ids are compared strictly: the text '7' doesn't find
        // application 7.
        for (const { id, outcome } of body.outcomes) {
          const application = applications.find((known) => known.id === id)
          const known = OUTCOMES.find((value) => value === outcome)
          if (!application || !known || !isNews(application, known)) continue
          move(application, known, { byUser: false, clock })
          applied++
        }
        // Counts only real changes. Sending the same outcomes again gives 0, because they are no
        // longer news.
        return { ok: true, applied }
      },
    }),
  ]
}
