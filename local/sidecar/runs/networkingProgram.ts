/*
 * Plays through a networking run without contacting anyone: it yields one step per person from a
 * fixed list and counts each in the tally that the caller passed in. The final 'done' is a reason
 * that endingOf treats as success.
 */
import type { NetworkingParams, NetworkingTally } from '../state/UserState'
import { type Program, progressAt } from './Run'

const PEOPLE = [
  'Marta Lindqvist',
  'Дарья Котова',
  'Tom Ashworth',
  'Илья Сафронов',
  'Noor Haddad',
  'Елена Миронова',
]
const PEOPLE_TO_INVITE = 5

export const newNetworkingTally = (): NetworkingTally => ({
  discovered: 0,
  invites_sent: 0,
  followups_sent: 0,
  dry_run: 0,
})

/** Simulates a search for recruiters, or messages to them. With `dry_run` it only pretends to send. */
export function* networkingProgram(params: NetworkingParams, tally: NetworkingTally): Program {
  const discover = params.mode === 'discover'
  const total = discover ? (params.limit ?? 10) : PEOPLE_TO_INVITE
  const where = [params.company, params.role].filter(Boolean).join(' / ')
  yield { message: discover ? `Ищу рекрутёров: ${where}` : 'Открываю LinkedIn', progress: 0, workMs: 1000 }
  for (let done = 1; done <= total; done++) {
    // Counting from 1 starts at the second name and wraps around after six, so the default limit
    // of 10 shows four names twice.
    const name = PEOPLE[done % PEOPLE.length]
    if (discover) tally.discovered += 1
    else if (params.dry_run === false) tally.invites_sent += 1
    else tally.dry_run += 1
    // Only an explicit false counts as sending; a missing `dry_run` is a dry run.
    const did = discover ? 'Нашёл' : params.dry_run === false ? 'Инвайт отправлен' : 'Проверил без отправки'
    yield {
      message: `${did}: ${name}`,
      progress: progressAt(done, total),
      workMs: 1200,
    }
  }
  return 'done'
}
