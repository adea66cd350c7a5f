import { oneOf, optional, record, text } from '../../shared/fields'
import { type Endpoint, endpoint } from '../http/endpoint'
import type { Service } from '../Service'
import { picture } from './picture'

/** A message from a user to the team. */
export interface Feedback {
  id: number
  personId: number
  source: string
  message: string
  context: Record<string, unknown> | null
  /** A data URL. */
  screenshot: string | null
  requestId: string
}

export function feedbackEndpoints({ feedback }: Service): Endpoint[] {
  return [
    endpoint('POST /feedback', {
      body: {
        // The sidecar sends the last one, with a screenshot of a form that it could not read.
        source: oneOf('desktop_widget', 'desktop_error', 'linkedin_diagnostics'),
        message: text({ max: 2000, pattern: /^\S(.*\S)?$/s }),
        context: optional(record()),
        screenshot: optional(picture()),
        request_id: text({ pattern: /^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/ }),
      },
      answer: ({ body }, { id: personId }) => {
        const { source, message, context = null, screenshot = null, request_id: requestId } = body
        // The window sends a message again when it got no answer.
        const known = feedback.find((each) => each.personId === personId && each.requestId === requestId)
        if (known) return { ok: true, id: known.id }
        const id = feedback.length + 1
        feedback.push({ id, personId, source, message, context, screenshot, requestId })
        return { ok: true, id }
      },
    }),
  ]
}
