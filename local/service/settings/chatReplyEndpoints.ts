import { text, whole } from '../../shared/fields'
import { type Endpoint, endpoint, refuse } from '../http/endpoint'
import type { Person } from '../people'

/** The settings of the AI's replies in the job board's chats. */
export interface ChatReplies {
  enabled: boolean
  /** Replies per chat. */
  maxMessages: number
  /** The user's instructions. */
  prompt: string
}

export const FRESH_CHAT_REPLIES: ChatReplies = { enabled: false, maxMessages: 3, prompt: '' }

const hasSession = ({ hhAccounts }: Person) => hhAccounts.all.some((account) => account.valid)

/** Returns the user's reply settings. Throws a 409 without a valid HH account. */
function repliesOf(person: Person): ChatReplies {
  if (!hasSession(person)) throw refuse(409, 'no_active_session', 'Сначала подключи аккаунт HH.')
  return person.chatReplies
}

export function chatReplyEndpoints(): Endpoint[] {
  return [
    endpoint('GET /robot-reply', {
      answer: (_, person) => ({
        enabled: person.chatReplies.enabled,
        has_session: hasSession(person),
        max_messages: person.chatReplies.maxMessages,
        prompt: person.chatReplies.prompt,
      }),
    }),
    /** Turns the replies on or off: each call toggles. */
    endpoint('PUT /robot-reply', {
      answer: (_, person) => {
        const replies = repliesOf(person)
        replies.enabled = !replies.enabled
        return { ok: true, enabled: replies.enabled }
      },
    }),
    endpoint('PUT /robot-reply/max-messages', {
      body: { max_messages: whole(1, 10) },
      answer: ({ body }, person) => {
        repliesOf(person).maxMessages = body.max_messages
        return { ok: true }
      },
    }),
    endpoint('PUT /robot-reply/prompt', {
      body: { prompt: text({ max: 2000 }) },
      answer: ({ body }, person) => {
        repliesOf(person).prompt = body.prompt
        return { ok: true }
      },
    }),
  ]
}
