/*
 * Turns each stored application into dated events and serves one Moscow day of them, page by page.
 * An application's past and present outcomes become status events, and on HH its first answer may
 * add an AI reply built from a sample chat. Each request builds the events of all the person's
 * applications afresh, then filters and sorts them. The page and the summary come from the
 * filtered events, while the list of accounts comes from the unfiltered ones, so it stays the same
 * whichever day or kind is asked for.
 */
import { oneOf, optional, text } from '../../shared/fields'
import type { HhAccount } from '../accounts/HhAccounts'
import type { Clock } from '../clock'
import { type Endpoint, endpoint } from '../http/endpoint'
import type { Person } from '../people'
import type { Outcome, StoredApplication } from './Application'
import { CHATS } from './sampleChats'

const MINUTE_MS = 60_000
const DAY_MS = 24 * 60 * MINUTE_MS
const MOSCOW_OFFSET_MS = 3 * 60 * MINUTE_MS
/** For so long the changes of statuses have been kept. Before, only the last status was. */
const HISTORY_MS = 60 * DAY_MS

const STATUSES = ['invited', 'interview', 'offer', 'declined'] as const
const digits = text({ pattern: /^\d+$/ })

/**
 * Shifts the time by three hours and reads the UTC date: 22:30 UTC on 1 May becomes 01:30 on 2
 * May, so the event belongs to 2 May.
 */
const moscowDay = (time: number) => new Date(time + MOSCOW_OFFSET_MS).toISOString().slice(0, 10)

/** The same name as on the page with the accounts. */
const nameOf = ({ label, identity }: HhAccount) => label || identity.replace(/^(?=\d+$)/, '+')

/** The AI answers those who ask: all who are interested, and most of the others. */
const hasChat = (id: number, outcome: Outcome) => (outcome === 'viewed' ? id % 3 > 0 : outcome !== 'declined')

/**
 * Returns the events of one application in the order of its answers, with the reply last; the
 * endpoint does the sorting by time.
 */
function eventsOf(application: StoredApplication, person: Person, historySince: number) {
  const { id, earlier = [], vacancy_title, employer, vacancy_url, accountId } = application
  const account = person.hhAccounts.byId(accountId ?? 0)
  const common = { vacancy_title, employer, account_label: account ? nameOf(account) : '', accountId }
  // The current outcome goes last, after the earlier ones. Entries without an outcome or its time
  // are dropped, as they have no place on a day.
  const answers = [...earlier, application].flatMap(({ outcome, outcome_at, movedByUser }) =>
    outcome && outcome_at ? [{ outcome, at: Date.parse(outcome_at), movedByUser }] : [],
  )
  // The index counts all answers, also those that give no event. With "viewed" and then "invited",
  // application 7 has the single status event status-7-1.
  const statuses = answers.flatMap(({ outcome, at, movedByUser }, index) => {
    const kind = STATUSES.find((known) => known === outcome)
    if (!kind) return []
    const source = movedByUser ? 'manual' : 'platform'
    const is_snapshot = at < historySince
    return [{ ...common, id: `status-${id}-${index}`, kind, at, source, is_snapshot, url: vacancy_url }]
  })
  // The employer's first answer begins the chat.
  const [first] = answers
  // Only an answer that came from the employer can start a chat, so a first status set by the user
  // gives no reply. For "viewed" the id decides: 6 % 3 is 0 and gives none, 7 % 3 is 1 and gives
  // one.
  if (application.platform !== 'hh' || !first || first.movedByUser || !hasChat(id, first.outcome))
    return statuses
  // Chosen by id, so an application shows the same chat at every request.
  const chat = CHATS[id % CHATS.length]
  const reply = {
    ...common,
    id: `reply-${id}`,
    kind: 'reply' as const,
    at: first.at + 7 * MINUTE_MS,
    is_snapshot: false,
    question_text: chat?.question,
    answer_text: chat?.answer,
    url: `https://hh.ru/applicant/negotiations?vacancyId=${application.vacancy_id}`,
  }
  return [...statuses, reply]
}

type Event = ReturnType<typeof eventsOf>[number]

/**
 * Snapshots count only in `total` and `historical`. The counts by kind leave them out.
 */
function summaryOf(events: Event[]) {
  const known = events.filter((event) => !event.is_snapshot)
  const count = (kind: Event['kind']) => known.filter((event) => event.kind === kind).length
  return {
    replies: count('reply'),
    conversations: count('reply'),
    invited: count('invited'),
    interview: count('interview'),
    offer: count('offer'),
    declined: count('declined'),
    total: events.length,
    historical: events.length - known.length,
  }
}

function accountsOf({ hhAccounts }: Person, events: Event[]) {
  const accounts = hhAccounts.all.map((account) => ({
    id: account.id,
    label: nameOf(account),
    historical: false,
  }))
  // Only null stands for another job board here; an undefined account id does not add the entry.
  const others = events.some(({ accountId }) => accountId === null)
  return others ? [...accounts, { id: null, label: 'Другие площадки', historical: false }] : accounts
}

/** What the AI has answered to employers on a day in Moscow, and which applications have a new status. */
export function replyReportEndpoints(clock: Clock): Endpoint[] {
  // Computed once, when the endpoints are created, so it stays put while the clock moves on.
  const historySince = clock.now() - HISTORY_MS
  return [
    endpoint('GET /robot-reply/report', {
      query: {
        day: text({ pattern: /^\d{4}-\d\d-\d\d$/ }),
        offset: digits,
        limit: digits,
        as_of: optional(text()),
        kind: optional(oneOf('reply', ...STATUSES)),
        session_id: optional(digits),
        unassigned: optional(oneOf('true')),
      },
      answer: ({ query }, person) => {
        // A client that sends back the `as_of` of its first page keeps later events out, so the
        // offsets of the next pages do not shift.
        const asOf = query.as_of ?? new Date(clock.now()).toISOString()
        const all = person.applications.flatMap((application) => eventsOf(application, person, historySince))
        const found = all
          .filter(
            ({ at, kind, accountId }) =>
              at <= Date.parse(asOf) &&
              moscowDay(at) === query.day &&
              (!query.kind || kind === query.kind) &&
              (!query.session_id || accountId === Number(query.session_id)) &&
              (!query.unassigned || accountId === null),
          )
          .sort((one, other) => other.at - one.at)
        const offset = Number(query.offset)
        // With offset 20 and limit 10 the page holds items 20 to 29, and `has_more` needs at least
        // 31 found.
        const end = offset + Number(query.limit)
        return {
          items: found
            .slice(offset, end)
            // The answer leaves out what is undefined.
            .map(({ at, ...event }) => ({
              ...event,
              accountId: undefined,
              happened_at: new Date(at).toISOString(),
            })),
          has_more: end < found.length,
          as_of: asOf,
          accounts: accountsOf(person, all),
          summary: summaryOf(found),
          history_started_at: new Date(historySince).toISOString(),
        }
      },
    }),
  ]
}
