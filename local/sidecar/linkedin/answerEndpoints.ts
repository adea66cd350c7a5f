/*
 * Lets the window read and change the answers that application forms are filled with. Each change
 * first passes `guarded`, which compares the owner, and the changes to the profile, a question or
 * a saved answer then pass `requireRevision`. These three kinds of record count their revisions
 * separately, so a change to one does not outdate the others. After a change the state is saved
 * and, except for a reset, the whole hub is returned.
 */
import { anything, flag, record, text, whole } from '../../shared/fields'
import type { Call, Router } from '../../shared/http'
import { readBody, refuse } from '../body'
import type { Sidecar } from '../Sidecar'
import {
  type AnswerHub,
  isValidAnswer,
  questionKey,
  type SavedAnswer,
  type ScreeningQuestion,
} from './answerHub'

const owner = { expected_owner_id: whole() }
const guard = { ...owner, expected_revision: whole() }

/** The answers to LinkedIn's forms. A change is refused when the expected owner or revision is outdated. */
export function answerEndpoints(routes: Router, sidecar: Sidecar): void {
  const guarded = (expected: { expected_owner_id: number }): AnswerHub => {
    const { answers } = sidecar.user
    if (answers.owner_id !== expected.expected_owner_id) throw refuse(409, 'owner_changed')
    return answers
  }
  const requireRevision = (found: { revision: number } | undefined, expected: number) => {
    // A record that is not found has no revision and is refused in the same way, so an unknown
    // question id gives 409, not 422.
    if (found?.revision !== expected) throw refuse(409, 'answers_changed')
  }
  const changed = (hub: AnswerHub) => {
    sidecar.save()
    return hub
  }

  routes
    .on('GET', '/linkedin-answers', () => sidecar.user.answers)
    .on('PUT', '/linkedin-answers/profile', (call) => {
      const { profile, ...expected } = readBody(call, { ...guard, profile: record() })
      const hub = guarded(expected)
      requireRevision(hub, expected.expected_revision)
      hub.profile = profile
      hub.revision += 1
      return changed(hub)
    })
    .on('PUT', '/linkedin-answers/questions/:id', (call: Call) => {
      const body = readBody(call, { ...guard, answer: anything(), remember: flag() })
      const hub = guarded(body)
      const question = hub.questions.find(({ id }) => id === call.params.id)
      requireRevision(question, body.expected_revision)
      if (!question || !isValidAnswer(question, body.answer)) throw refuse(422, 'invalid_answer')
      const { label, options } = question.question
      const key = questionKey(question.question)
      // The user's wish alone is not enough: with `can_remember` false, the answer is stored for
      // this vacancy only.
      const everywhere = body.remember && question.can_remember
      // Also answers the open questions of other vacancies with the same text.
      const sameOpen = (other: ScreeningQuestion) =>
        everywhere && other.answer === null && questionKey(other.question) === key
      for (const other of hub.questions) {
        // The addressed question is overwritten even if it has an answer; others are filled only
        // while they are open.
        if (other !== question && !sameOpen(other)) continue
        other.answer = body.answer
        other.revision += 1
      }
      const scope = everywhere ? '*' : question.vacancy_url
      storeAnswer(hub, {
        key,
        scope,
        question: { label, options },
        answer: body.answer,
        source: 'user',
        revision: 1,
      })
      return changed(hub)
    })
    .on('POST', '/linkedin-answers/forget', (call) => {
      const body = readBody(call, { ...guard, key: text(), scope: text() })
      const hub = guarded(body)
      const saved = hub.saved_answers.find(({ key, scope }) => key === body.key && scope === body.scope)
      // The revision meant here is that of the saved answer, not of the hub.
      requireRevision(saved, body.expected_revision)
      hub.saved_answers = hub.saved_answers.filter((answer) => answer !== saved)
      // Questions that were answered with it become open again.
      for (const question of hub.questions) {
        const covered = body.scope === '*' || body.scope === question.vacancy_url
        if (question.answer === null || !covered || questionKey(question.question) !== body.key) continue
        question.answer = null
        // A window that still holds the earlier revision of the question can then no longer write
        // to it.
        question.revision += 1
      }
      return changed(hub)
    })
    .on('POST', '/linkedin-answers/attempts/reset', (call) => {
      const body = readBody(call, { ...owner, vacancy_url: text() })
      // Called only for its owner check; a reset names no revision.
      guarded(body)
      const { user } = sidecar
      // A sent application stays final. Only an attempt without a confirmed result can be cleared.
      if (user.applied.includes(body.vacancy_url)) throw refuse(409, 'already_applied')
      user.unconfirmed = user.unconfirmed.filter((url) => url !== body.vacancy_url)
      sidecar.save()
      return { ok: true }
    })
}

function storeAnswer(hub: AnswerHub, answer: SavedAnswer): void {
  const known = hub.saved_answers.find(({ key, scope }) => key === answer.key && scope === answer.scope)
  // The last source wins in `Object.assign`, so the revision 1 in `answer` is replaced: a known
  // answer at revision 3 gets 4.
  if (known) Object.assign(known, answer, { revision: known.revision + 1 })
  else hub.saved_answers.push(answer)
}
