/** How a search addresses the people it finds. */
export type Sequence = 'cold_recruiter' | 'dream_company' | 'after_apply'

export type ContactStatus =
  | 'pending'
  | 'confirmed'
  | 'sent'
  | 'accepted'
  | 'followup_confirmed'
  | 'followup_sent'
  | 'followup_uncertain'
  | 'bump_ready'
  | 'bump_confirmed'
  | 'bump_uncertain'
  | 'replied'
  | 'done'
  | 'skipped'
  | 'failed'
  | 'withdrawn'

/** A person of the networking queue. The times are null until it has happened. */
export interface Contact {
  id: number
  name: string
  headline: string
  profile_url: string
  status: ContactStatus
  /** The texts of the invitation, of the message after it was accepted, and of the reminder. */
  note: string
  followup: string
  bump: string
  sequence: Sequence
  invited_at: string | null
  accepted_at: string | null
  followed_up_at: string | null
  replied_at: string | null
}

const DAY_MS = 86_400_000
const PER_DAY = 25
const PER_WEEK = 100
/** An account's first invitations must not come in large numbers, or LinkedIn restricts it. */
const PER_FIRST_DAY = 10
const MORE_EACH_DAY = 5

/** Returns how many invitations LinkedIn's limits still allow now. */
export function invitationsLeft(contacts: Contact[], now = Date.now()): number {
  const times = contacts.flatMap(({ invited_at: at }) => (at ? [Date.parse(at)] : []))
  const sentWithin = (ms: number) => times.filter((time) => now - time < ms).length
  const daysInUse = Math.floor((now - Math.min(now, ...times)) / DAY_MS)
  const perDay = Math.min(PER_DAY, PER_FIRST_DAY + daysInUse * MORE_EACH_DAY)
  return Math.max(0, Math.min(perDay - sentWithin(DAY_MS), PER_WEEK - sentWithin(7 * DAY_MS)))
}

export function metricsOf(contacts: Contact[]) {
  const sequences = new Set(contacts.map(({ sequence }) => sequence))
  const bySequence = [...sequences].map((sequence) => [
    sequence,
    totalsOf(contacts.filter((contact) => contact.sequence === sequence)),
  ])
  return {
    total: totalsOf(contacts),
    by_sequence: Object.fromEntries(bySequence) as Record<Sequence, ReturnType<typeof totalsOf>>,
  }
}

function totalsOf(contacts: Contact[]) {
  const sent = contacts.filter((contact) => contact.invited_at).length
  const accepted = contacts.filter((contact) => contact.accepted_at).length
  const replied = contacts.filter((contact) => contact.replied_at).length
  const rate = (part: number) => (sent ? Math.round((part / sent) * 100) : 0)
  return { sent, accepted, replied, acceptance_rate: rate(accepted), reply_rate: rate(replied) }
}
