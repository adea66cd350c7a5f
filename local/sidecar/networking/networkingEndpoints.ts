/*
 * Serves the networking queue: one route lists the contacts with their metrics, one stores the
 * user's decisions and edited texts, and one settles messages whose arrival is unknown. Two tables
 * hold the permitted changes of status, and a move to another status that they lack is answered
 * with 409. Contacts are changed in place and then saved.
 */
import { oneOf, optional, text, whole } from '../../shared/fields'
import type { Router } from '../../shared/http'
import { readBody, refuse } from '../body'
import type { Sidecar } from '../Sidecar'
import { type Contact, type ContactStatus, metricsOf } from './contacts'

/** What the user can decide about a person, by the person's status. */
const DECISIONS: Partial<Record<ContactStatus, ContactStatus[]>> = {
  pending: ['confirmed', 'skipped'],
  confirmed: ['skipped'],
  accepted: ['followup_confirmed', 'done'],
  bump_ready: ['bump_confirmed', 'done'],
  replied: ['done'],
}

/** What follows when the user has looked whether a message arrived. */
const FINDINGS: Partial<Record<ContactStatus, Record<'sent' | 'not_sent' | 'stop', ContactStatus>>> = {
  followup_uncertain: { sent: 'followup_sent', not_sent: 'accepted', stop: 'done' },
  bump_uncertain: { sent: 'done', not_sent: 'bump_ready', stop: 'done' },
}

export function networkingEndpoints(routes: Router, sidecar: Sidecar): void {
  const contactOf = (id: number): Contact => {
    const contact = sidecar.user.contacts.find((other) => other.id === id)
    if (!contact) throw refuse(404, 'contact_not_found')
    return contact
  }

  routes
    .on('GET', '/networking/queue', () => {
      const { contacts } = sidecar.user
      return { ok: true, contacts, metrics: metricsOf(contacts) }
    })
    .on('POST', '/networking/contacts/update', (call) => {
      const { id, ...changes } = readBody(call, {
        id: whole(),
        status: optional(oneOf('confirmed', 'followup_confirmed', 'bump_confirmed', 'done', 'skipped')),
        note: optional(text({ max: 300 })),
        followup: optional(text()),
        bump: optional(text()),
      })
      // Without a `status` in the request the present one counts, so texts can be edited whatever
      // the status, subject to the check for empty messages.
      const contact = contactOf(id)
      const { status = contact.status } = changes
      // The same decision again is a repetition after a lost answer.
      if (status !== contact.status && !DECISIONS[contact.status]?.includes(status)) {
        throw refuse(409, 'contact_changed')
      }
      // A merged copy lets the check see the texts as they would be stored: a request may confirm
      // a message and bring its text along, or rely on the text already there. If it is refused,
      // the contact is still unchanged.
      const next = { ...contact, ...changes }
      const isEmpty =
        (status === 'followup_confirmed' && !next.followup.trim()) ||
        (status === 'bump_confirmed' && !next.bump.trim())
      if (isEmpty) throw refuse(422, 'empty_message')
      Object.assign(contact, changes)
      sidecar.save()
      return { ok: true }
    })
    .on('POST', '/networking/contacts/resolve', (call) => {
      const { id, outcome } = readBody(call, { id: whole(), outcome: oneOf('sent', 'not_sent', 'stop') })
      const contact = contactOf(id)
      // During a run an uncertain status may only mean that the message is just being sent, since
      // the program sets it beforehand and replaces it afterwards.
      if (sidecar.isNetworking) throw refuse(409, 'run_active')
      // `not_sent` leads back to where the user can confirm again, for example from
      // `followup_uncertain` to `accepted`. A status without findings gives undefined and is
      // refused.
      const status = FINDINGS[contact.status]?.[outcome]
      if (!status) throw refuse(409, 'contact_changed')
      contact.status = status
      sidecar.save()
      return { ok: true, status }
    })
}
