/*
 * Takes a draft through prepare, submit and cancel, and keeps the attempt on the stored draft.
 * Prepare freezes the text in a snapshot, submit publishes that snapshot, and both answer at once
 * while work ends the step on a timer, so the client has to ask again for the result. The request
 * id ties the steps together: a repeated request gets the attempt's present state instead of
 * starting the work twice. Phase changes go through change, which writes them to disk, and
 * attemptOf settles attempts that an earlier process left unfinished.
 */
import type { PublicationAttempt } from '../../../src/renderer/lib/sidecar/writingRecords'
import { plainInline, writingExport } from '../../../src/renderer/lib/writingMarkup'
import { loseAnswer } from '../../shared/faults'
import { text } from '../../shared/fields'
import type { Call, Router } from '../../shared/http'
import { readBody, refuse } from '../body'
import type { Sidecar } from '../Sidecar'
import { draftGuard, draftOf } from './draftEndpoints'
import type { Draft, StoredDraft } from './drafts'
import { publishedPages } from './publishedPages'

/**
 * Divided by the pace: at speed 50 a step takes 40 ms, at 1 or less the full 2000 ms.
 */
const STEP_MS = 2000
const POST_LIMIT = 3000

/** A word in the title makes the publication end differently, so that every end can be seen in the window. */
const BY_WORD: readonly { word: RegExp; step: 'prepare' | 'submit'; ending: Partial<PublicationAttempt> }[] =
  [
    { word: /сбой/i, step: 'prepare', ending: { phase: 'failed', error: 'linkedin_ui_changed' } },
    { word: /лимит/i, step: 'submit', ending: { phase: 'failed', error: 'publication_limit' } },
    { word: /сомнени/i, step: 'submit', ending: { phase: 'unknown' } },
  ]
/** With this word it is published, but the answer gets lost. */
const LOSES_ANSWER = /обрыв/i

/** Publishes drafts on the simulated LinkedIn. Each draft has one attempt at a time. */
export function publicationEndpoints(routes: Router, sidecar: Sidecar, onFree: () => void): void {
  const addresses = publishedPages(sidecar)
  /** The attempts that this process works on. */
  const working = new Set<string>()

  // Changes the attempt in place, so it must already hang on the stored draft for the flush to
  // include it.
  function change(attempt: PublicationAttempt, fields: Partial<PublicationAttempt>): void {
    Object.assign(attempt, fields, { updated_at: new Date().toISOString() })
    // At once, or a text could be published again after a crash.
    sidecar.state.flush()
  }

  function attemptOf({ publication: attempt }: StoredDraft): PublicationAttempt | null {
    if (!attempt) return null
    // The process ended during the work.
    if (!working.has(attempt.request_id)) {
      // An interrupted preparation has published nothing, so it counts as failed and may be
      // started anew. An interrupted submission may have gone out, so it becomes unknown, which
      // blocks another prepare.
      if (attempt.phase === 'preparing') change(attempt, { phase: 'failed' })
      if (attempt.phase === 'submitting') change(attempt, { phase: 'unknown' })
    }
    return attempt
  }

  // The addresses are added to a copy and not stored, because they depend on the running process.
  const answer = (attempt: PublicationAttempt | null) =>
    attempt && {
      ...attempt,
      profile_url: addresses.profile(),
      url: attempt.phase === 'published' ? addresses.text(attempt.draft_id) : null,
    }

  /** Uses the browser for a while, then ends the step. */
  function work(
    step: 'prepare' | 'submit',
    attempt: PublicationAttempt,
    ending: Partial<PublicationAttempt>,
  ) {
    const special = BY_WORD.find((rule) => rule.step === step && rule.word.test(attempt.snapshot.title))
    const { user } = sidecar
    // This must follow the change of phase without an await between them. Otherwise a request in
    // the gap would take the attempt for one left by a dead process.
    working.add(attempt.request_id)
    sidecar.browserUse = 'tool'
    setTimeout(
      () => {
        working.delete(attempt.request_id)
        sidecar.browserUse = null
        // An ending chosen by a word in the title wins over the normal one. The author's name is
        // read when the step ends, not when it starts.
        change(attempt, { author: user.linkedinProfile.name, ...(special?.ending ?? ending) })
        onFree()
      },
      STEP_MS / Math.max(1, sidecar.pace.speed),
    )
  }

  // Checks the owner before looking up the draft. A wrong revision is only reported, not thrown,
  // so that handlers can first answer a repeated request whose draft has been edited since.
  function read(call: Call) {
    const body = readBody(call, { ...draftGuard, request_id: text({ min: 1 }) })
    if (body.expected_owner_id !== sidecar.writerId) throw refuse(409, 'owner_changed')
    const stored = draftOf(sidecar, call.params.id)
    return {
      stored,
      attempt: attemptOf(stored),
      requestId: body.request_id,
      isCurrent: stored.draft.revision === body.expected_revision,
    }
  }

  function requireBrowser(): void {
    if (!sidecar.user.sessions.includes('linkedin')) throw refuse(409, 'platform_session_missing')
    if (sidecar.user.paused.includes('linkedin')) throw refuse(409, 'linkedin_restricted')
    if (sidecar.isBusyOn('linkedin')) throw refuse(409, 'run_active')
  }

  routes
    .on('GET', '/linkedin-writing/drafts/:id/publication', ({ params }) =>
      answer(attemptOf(draftOf(sidecar, params.id))),
    )
    .on('POST', '/linkedin-writing/drafts/:id/publication/prepare', (call) => {
      const { stored, attempt, requestId, isCurrent } = read(call)
      // A repeat is answered before the other checks, so it succeeds even if the draft has changed
      // or the session is gone.
      if (attempt?.request_id === requestId) return answer(attempt)
      // Only a failed or cancelled attempt may be replaced. A prepared one has to be cancelled
      // first, and a published or unknown one blocks the draft, or the text could go out twice.
      if (attempt && !['failed', 'cancelled'].includes(attempt.phase)) throw refuse(409, 'publication_exists')
      if (!isCurrent) throw refuse(409, 'revision_conflict')
      const { draft } = stored
      const snapshot = snapshotOf(draft)
      if (!snapshot.body || (draft.format === 'article' && !snapshot.title))
        throw refuse(422, 'publication_empty')
      // Spreading counts code points, so an emoji outside the basic plane counts once, where
      // length would count two. Articles have no limit here.
      if (draft.format === 'post' && [...snapshot.text].length > POST_LIMIT)
        throw refuse(422, 'post_too_long')
      requireBrowser()
      const prepared: PublicationAttempt = {
        owner_id: draft.owner_id,
        draft_id: draft.id,
        request_id: requestId,
        revision: draft.revision,
        phase: 'preparing',
        updated_at: '',
        snapshot,
      }
      // Attached before the first change, whose flush then stores the new attempt and sets its
      // time.
      stored.publication = prepared
      change(prepared, {})
      work('prepare', prepared, { phase: 'prepared' })
      return answer(prepared)
    })
    .on('POST', '/linkedin-writing/drafts/:id/publication/submit', (call) => {
      const { attempt, requestId, isCurrent } = read(call)
      // This also refuses when there is no attempt at all, as the request id is never empty.
      if (attempt?.request_id !== requestId) throw refuse(409, 'publication_exists')
      // A repeated request must not publish the text again.
      if (attempt.phase !== 'prepared') return answer(attempt)
      if (!isCurrent) throw refuse(409, 'revision_conflict')
      requireBrowser()
      // Written to disk before the work starts, so that a crash from here on leads to unknown and
      // not to a second publication.
      change(attempt, { phase: 'submitting' })
      work('submit', attempt, { phase: 'published' })
      // Even when the answer is lost the work goes on, and a later GET shows how it ended.
      return LOSES_ANSWER.test(attempt.snapshot.title) ? loseAnswer(call.response) : answer(attempt)
    })
    .on('POST', '/linkedin-writing/drafts/:id/publication/cancel', (call) => {
      const { attempt, requestId } = read(call)
      if (attempt?.request_id !== requestId) throw refuse(409, 'publication_exists')
      // Cancelling twice gives the same answer. Once submission has begun it is too late, and the
      // request is refused.
      if (attempt.phase === 'prepared') change(attempt, { phase: 'cancelled' })
      else if (attempt.phase !== 'cancelled') throw refuse(409, 'publication_exists')
      return answer(attempt)
    })
}

/**
 * Turns the markup into plain text. A post has no separate title, so its title goes above the
 * body: On *reports* with the item - **Why** gives On reports, a blank line, then • Why. An
 * article's text is the body alone, with the title kept beside it.
 */
function snapshotOf(draft: Draft): PublicationAttempt['snapshot'] {
  const title = plainInline(draft.title).trim()
  const body = writingExport({ ...draft, title: '' }, 'txt').trim()
  const isPost = draft.format === 'post'
  return { format: draft.format, title, body, text: isPost && title ? `${title}\n\n${body}` : body }
}
