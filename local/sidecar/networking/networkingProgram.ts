/*
 * Simulates networking on LinkedIn as generators that yield a step for each thing that takes time.
 * A discovery run adds people as `pending` with a drafted invitation; an execution run looks for
 * answers and sends what has been confirmed. Both write directly to the contacts and the tally
 * they are given, so what was done before an interruption remains. An execution run handles a
 * contact at most once, which is why somebody needs several runs, with the user's decisions in
 * between, to get from invitation to reminder.
 */
import { say } from '../language'
import { type Program, progressAt } from '../runs/Run'
import type { NetworkingParams, NetworkingTally } from '../state/UserState'
import { type Contact, type ContactStatus, invitationsLeft, type Sequence } from './contacts'
import { draftBump, draftFollowUp, draftNote } from './messages'
import { PEOPLE, profileUrl } from './people'

const DEFAULT_LIMIT = 10
const DAY_MS = 86_400_000
/**
 * How long a message may go unanswered before a reminder is offered.
 */
const PATIENCE_MS = 5 * DAY_MS
/** LinkedIn distrusts accounts with many invitations that nobody accepts. */
const WITHDRAW_AFTER_MS = 21 * DAY_MS

export const newNetworkingTally = (): NetworkingTally => ({
  discovered: 0,
  invites_sent: 0,
  followups_sent: 0,
  bumps_sent: 0,
  dry_run: 0,
})

/**
 * Runs nothing yet: the body of a generator starts with its first `next()`, and the queue is read
 * no earlier than that.
 */
export const networkingProgram = (
  contacts: Contact[],
  params: NetworkingParams,
  tally: NetworkingTally,
): Program =>
  params.mode === 'discover' ? discover(contacts, params, tally) : execute(contacts, params, tally)

/** Finds people who are not in the queue yet, and drafts their invitations. */
function* discover(contacts: Contact[], params: NetworkingParams, tally: NetworkingTally): Program {
  const { company = '', role = '' } = params
  // With `??`, an empty string or 0 would pass as the limit; here both mean the default.
  const limit = params.limit || DEFAULT_LIMIT
  const where = [company, role].filter(Boolean).join(' / ')
  yield {
    message: `${say('Ищу рекрутёров', 'Searching for recruiters')}: ${where}`,
    progress: 0,
    workMs: 1000,
  }
  // Built after the search step, so it includes contacts that were added while that step took its
  // time.
  const known = new Set(contacts.map(({ profile_url: url }) => url))
  const found = PEOPLE.filter(({ slug }) => !known.has(profileUrl(slug))).slice(0, limit)
  for (const [done, { name, slug, employer }] of found.entries()) {
    const sequence = (params.sequence ?? 'cold_recruiter') as Sequence
    const vacancy = params.vacancy_title ?? ''
    // The new id is one above the highest present: after 1, 2 and 7 comes 8, and an empty queue
    // starts at 1. The contact is added before the yield, so it stays even if the run ends there.
    contacts.push({
      id: Math.max(0, ...contacts.map(({ id }) => id)) + 1,
      name,
      headline: `${role || 'Recruiter'} · ${company || employer}`,
      profile_url: profileUrl(slug),
      status: 'pending',
      note: draftNote({ name, company: company || employer, sequence, vacancy }),
      followup: '',
      bump: '',
      sequence,
      invited_at: null,
      accepted_at: null,
      followed_up_at: null,
      replied_at: null,
    })
    tally.discovered += 1
    yield {
      message: `${say('Нашёл', 'Found')}: ${name}`,
      progress: progressAt(done + 1, found.length),
      workMs: 1200,
    }
  }
  // Finding exactly as many as asked for ends with `done`, even if nobody else is left.
  return found.length < limit ? 'no_more' : 'done'
}

/**
 * Also the order of work: answers are looked for first, then messages go out, and invitations come
 * last.
 */
const DUE: ContactStatus[] = ['sent', 'followup_sent', 'followup_confirmed', 'bump_confirmed', 'confirmed']

/** Looks who has accepted or replied, then sends what the user has confirmed. With `dry_run` it sends nothing. */
function* execute(contacts: Contact[], params: NetworkingParams, tally: NetworkingTally): Program {
  // Only an explicit `false` sends; a missing `dry_run` counts as a dry run.
  const sends = params.dry_run === false
  // Fixed at the start, so somebody who accepts during this run isn't visited a second time in it.
  const due = DUE.flatMap((status) => contacts.filter((contact) => contact.status === status))
  let held = false
  for (const [done, contact] of due.entries()) {
    const progress = progressAt(done, due.length)
    yield {
      message: `${say('Открываю профиль', 'Opening the profile')}: ${contact.name}`,
      progress,
      workMs: 1200,
    }
    // Only now: the user may have removed this person since the run began.
    if (contact.status === 'sent') lookForAcceptance(contact)
    else if (contact.status === 'followup_sent') lookForReply(contact)
    else if (DUE.includes(contact.status) && !sends) tally.dry_run += 1
    else if (contact.status === 'confirmed') {
      // Asked again for each contact, because every invitation sent lowers the result. Those held
      // back stay `confirmed` for a later run.
      if (invitationsLeft(contacts) > 0) invite(contact, tally)
      else held = true
    } else if (contact.status === 'followup_confirmed' || contact.status === 'bump_confirmed') {
      // Must be read before the status is overwritten, as the outcome below depends on it.
      const isBump = contact.status === 'bump_confirmed'
      // What a run that ends during the next step leaves behind: nobody knows then whether the message went out.
      contact.status = isBump ? 'bump_uncertain' : 'followup_uncertain'
      // Null marks the first message, so this has to come before the time is set. A message sent
      // again after a loss finds a time here and arrives.
      const isLost = contact.followed_up_at === null && habitsOf(contact).losesMessages
      // Set even for a lost message: if the user finds that it did arrive, the wait for a reply
      // counts from this time.
      contact.followed_up_at = now()
      yield {
        message: `${say('Отправляю сообщение', 'Sending the message')}: ${contact.name}`,
        progress,
        workMs: 800,
      }
      // Keeps the uncertain status and counts nothing; the user has to settle it.
      if (isLost) continue
      contact.status = isBump ? 'done' : 'followup_sent'
      if (isBump) tally.bumps_sent += 1
      else tally.followups_sent += 1
    }
  }
  // `daily_limit` also stands for the weekly limit, because `invitationsLeft` merges the two.
  return held ? 'daily_limit' : 'done'
}

const now = () => new Date().toISOString()
/**
 * A missing time never counts as old, so such a contact keeps its status.
 */
const isOlder = (time: string | null, ms: number) => time !== null && Date.now() - Date.parse(time) > ms

/** How somebody behaves follows from their id, so that the sample always goes the same way. */
const habitsOf = ({ id }: Contact) => ({
  takesNoInvitations: id % 13 === 0,
  accepts: id % 5 !== 0,
  replies: id % 3 === 0,
  /** Of the first message it remains unknown whether it arrived. */
  losesMessages: id % 4 === 2,
})

/**
 * A refused invitation leaves `invited_at` null and therefore uses up none of the limits.
 */
function invite(contact: Contact, tally: NetworkingTally): void {
  if (habitsOf(contact).takesNoInvitations) {
    contact.status = 'failed'
    return
  }
  contact.status = 'sent'
  contact.invited_at = now()
  tally.invites_sent += 1
}

function lookForAcceptance(contact: Contact): void {
  if (habitsOf(contact).accepts) {
    contact.status = 'accepted'
    contact.accepted_at = now()
    // Fills only an empty text, so one that the user has already written survives.
    contact.followup ||= draftFollowUp(contact)
  } else if (isOlder(contact.invited_at, WITHDRAW_AFTER_MS)) contact.status = 'withdrawn'
}

/**
 * The reply is checked before the waiting time, so even after more than 5 days it wins over a
 * reminder.
 */
function lookForReply(contact: Contact): void {
  if (habitsOf(contact).replies) {
    contact.status = 'replied'
    contact.replied_at = now()
  } else if (isOlder(contact.followed_up_at, PATIENCE_MS)) {
    contact.status = 'bump_ready'
    contact.bump ||= draftBump(contact)
  }
}
