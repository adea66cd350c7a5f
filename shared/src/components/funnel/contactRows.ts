import type { CrmContact } from '@shared/api'
import { DAY_MS } from './funnelStages'

interface ContactRow {
  contact: CrmContact
  /**
   * Set if the recruiter has accepted the invitation and the user should write to them: for how many days that has been
   * so.
   */
  waits: { days: number } | null
}

/** Puts the recruiters to whom the user should write first, and among them those who have waited longest. */
export function contactRows(contacts: readonly CrmContact[], now: number): ContactRow[] {
  const since = (contact: CrmContact) =>
    Date.parse(contact.status_changed_at ?? contact.updated_at ?? contact.created_at ?? '')
  const waiting = contacts
    .filter(({ status }) => status === 'accepted')
    .sort((one, other) => (since(one) || 0) - (since(other) || 0))
    .map((contact) => ({
      contact,
      waits: { days: Math.max(0, Math.floor((now - since(contact)) / DAY_MS)) || 0 },
    }))
  const others = contacts.filter(({ status }) => status !== 'accepted')
  return [...waiting, ...others.map((contact) => ({ contact, waits: null }))]
}
