/*
 * Serves the library of drafts: listing, creating, editing, versions, restoring and archiving.
 * Writes to an existing draft go through `guardedDraft`, then through `change` or `restore`, which
 * raise the revision, and finally through `saved`, which flushes the state before the answer
 * leaves. A client must therefore take the revision from each answer for its next write. Creating
 * a draft checks only the owner, as there is no revision yet.
 */
import { flag, oneOf, optional, record, text, whole } from '../../shared/fields'
import type { Call, Router } from '../../shared/http'
import { readBody, refuse } from '../body'
import type { Sidecar } from '../Sidecar'
import {
  change,
  contentOf,
  type DraftContent,
  draftContent,
  findDrafts,
  keepVersion,
  newDraft,
  restore,
  type StoredDraft,
  versionOf,
} from './drafts'

const PAGE = 50

/** What each write names: the owner and the revision that the writer has seen. */
export const draftGuard = { expected_owner_id: whole(), expected_revision: whole() }

/** Returns the draft of a write. Throws a 409 when its owner or its revision is another. */
function guardedDraft(
  sidecar: Sidecar,
  id: string | undefined,
  expected: { expected_owner_id: number; expected_revision: number },
): StoredDraft {
  // The owner is checked before the search, so a write meant for another account is told so and
  // does not get a 404.
  requireOwner(sidecar, expected)
  const stored = draftOf(sidecar, id)
  if (stored.draft.revision !== expected.expected_revision) throw refuse(409, 'revision_conflict')
  return stored
}

export function draftOf(sidecar: Sidecar, id: string | undefined): StoredDraft {
  const stored = sidecar.writer.drafts.find(({ draft }) => draft.id === id)
  if (!stored) throw refuse(404, 'draft_not_found')
  return stored
}

function requireOwner(sidecar: Sidecar, expected: { expected_owner_id: number }): void {
  if (sidecar.writerId !== expected.expected_owner_id) throw refuse(409, 'owner_changed')
}

/** The user's texts for LinkedIn. They stay on this computer. */
export function draftEndpoints(routes: Router, sidecar: Sidecar): void {
  // Reads the nested content as if it were a body of its own, so that it is checked field by field
  // against `draftContent`.
  const contentIn = (call: Call, content: unknown): DraftContent =>
    readBody({ ...call, body: content }, draftContent)
  /** On the disk before the answer, which the user sees as "saved". */
  const saved = <T>(answer: T): T => {
    // The argument of `saved` is evaluated first, so the change is already made when the state is
    // flushed.
    sidecar.state.flush()
    return answer
  }

  routes
    .on('GET', '/linkedin-writing/drafts', ({ query }) => {
      const found = findDrafts(sidecar.writer.drafts, query)
      const offset = Number(query.get('offset') ?? 0)
      const limit = Number(query.get('limit') ?? PAGE)
      // `total` counts all matches, not only those of the returned page.
      return { owner_id: sidecar.writerId, drafts: found.slice(offset, offset + limit), total: found.length }
    })
    .on('POST', '/linkedin-writing/drafts', (call) => {
      const body = readBody(call, { id: text({ min: 1 }), expected_owner_id: whole(), content: record() })
      requireOwner(sidecar, body)
      const { drafts } = sidecar.writer
      // The window repeats a request whose answer was lost.
      const known = drafts.find(({ draft }) => draft.id === body.id)
      // The stored draft is returned as it is, and the repeated content is ignored, so later edits
      // are not undone.
      if (known) return known.draft
      const created = newDraft(body.id, body.expected_owner_id, contentIn(call, body.content))
      drafts.push(created)
      return saved(created.draft)
    })
    .on('GET', '/linkedin-writing/drafts/:id', ({ params }) => draftOf(sidecar, params.id).draft)
    .on('PUT', '/linkedin-writing/drafts/:id', (call) => {
      const body = readBody(call, { ...draftGuard, content: record(), reviewed: flag() })
      const content = contentIn(call, body.content)
      const draft = change(guardedDraft(sidecar, call.params.id, body), content)
      // Must follow `change`, which raises the revision: a reviewed save of revision 1 gives
      // revision 2 and `reviewed_revision` 2.
      if (body.reviewed) draft.reviewed_revision = draft.revision
      return saved(draft)
    })
    .on('GET', '/linkedin-writing/drafts/:id/versions', ({ params, query }) => {
      const stored = draftOf(sidecar, params.id)
      const offset = Number(query.get('offset') ?? 0)
      const wanted = query.get('version')
      // The list leaves out the contents; only the version named in the query is sent with its
      // text. `map` also makes a new array, so `reverse` below does not turn the stored order
      // around.
      const versions = stored.versions.map(({ version, reason, created_at }) => ({
        version,
        reason,
        created_at,
      }))
      return {
        owner_id: stored.draft.owner_id,
        versions: versions.reverse().slice(offset, offset + PAGE),
        total: versions.length,
        draft: wanted ? versionOf(stored, Number(wanted)).content : null,
      }
    })
    .on('POST', '/linkedin-writing/drafts/:id/versions', (call) => {
      const body = readBody(call, {
        ...draftGuard,
        content: optional(record()),
        reason: oneOf('manual', 'before_ai'),
      })
      const content = body.content && contentIn(call, body.content)
      const stored = guardedDraft(sidecar, call.params.id, body)
      // The version must be kept before the change, as it holds the text that the new content
      // replaces.
      keepVersion(stored, body.reason)
      // Without new content the draft gets its own text again: the revision grows, and a valid
      // review stays valid.
      return saved(change(stored, content ?? contentOf(stored.draft)))
    })
    .on('POST', '/linkedin-writing/drafts/:id/restore', (call) => {
      const body = readBody(call, { ...draftGuard, version: whole(1) })
      return saved(restore(guardedDraft(sidecar, call.params.id, body), body.version))
    })
    .on('POST', '/linkedin-writing/drafts/:id/archive', (call) => {
      const body = readBody(call, { ...draftGuard, archived: flag() })
      const archivedAt = body.archived ? new Date().toISOString() : null
      // Only `archived_at` changes, so archiving raises the revision but keeps a valid review.
      return saved(change(guardedDraft(sidecar, call.params.id, body), { archived_at: archivedAt }))
    })
}
