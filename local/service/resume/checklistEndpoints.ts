import { listOf, optional, text, whole } from '../../shared/fields'
import { type Endpoint, endpoint, refuse } from '../http/endpoint'
import type { Person } from '../people'

/** The window names the user whose list it shows, so that it isn't saved to another one. */
function checkOwner(ownerId: number | undefined, { id }: Person): void {
  if (ownerId !== undefined && ownerId !== id) throw refuse(409, 'checklist_owner_changed')
}

/** The criteria that the user has ticked in the resume checklist. */
export function checklistEndpoints(): Endpoint[] {
  return [
    endpoint('GET /resume-checklist', {
      query: { owner_id: optional(text({ pattern: /^\d+$/ })) },
      answer: ({ query }, person) => {
        checkOwner(query.owner_id === undefined ? undefined : Number(query.owner_id), person)
        return { checked: person.checklist }
      },
    }),
    endpoint('PUT /resume-checklist', {
      body: { checked: listOf(text({ min: 1, max: 64 })), owner_id: optional(whole(1)) },
      answer: ({ body }, person) => {
        checkOwner(body.owner_id, person)
        person.checklist = [...new Set(body.checked)]
        return { ok: true }
      },
    }),
  ]
}
