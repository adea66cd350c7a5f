/*
 * Holds the data of a draft and the operations on it, without any access to the disk or to
 * requests. `draftContent` is the source for the content's type, for the check of incoming content
 * and for the fields that `contentOf` copies. `change` moves the draft itself forward, while
 * `keepVersion` adds a snapshot to its history; neither calls the other, so callers combine them
 * in the right order, as `restore` does.
 */
import type { PublicationAttempt } from '../../../src/renderer/lib/sidecar/writingRecords'
import { listOf, nullable, oneOf, record, text, type Values } from '../../shared/fields'
import { refuse } from '../body'

const MAX_VERSIONS = 200

export const draftContent = {
  format: oneOf('article', 'post'),
  language: oneOf('ru', 'en'),
  tone: oneOf('professional', 'personal', 'analytical'),
  topic: text(),
  audience: text(),
  goal: text(),
  style_sample: text(),
  sources: listOf(record()),
  ideas: listOf(record()),
  outline: text(),
  title: text(),
  body_markdown: text(),
  review_items: listOf(record()),
  source_draft_id: nullable(text()),
}

export type DraftContent = Values<typeof draftContent>

export const EMPTY_DRAFT: DraftContent = {
  format: 'article',
  language: 'ru',
  tone: 'professional',
  topic: '',
  audience: '',
  goal: '',
  style_sample: '',
  sources: [],
  ideas: [],
  outline: '',
  title: '',
  body_markdown: '',
  review_items: [],
  source_draft_id: null,
}

export interface Draft extends DraftContent {
  id: string
  owner_id: number
  schema_version: 1
  /** Grows with each write. A write that is based on another revision is refused. */
  revision: number
  /** The revision that the author has marked as reviewed. */
  reviewed_revision: number | null
  archived_at: string | null
  created_at: string
  updated_at: string
}

interface Version {
  version: number
  reason: 'created' | 'manual' | 'before_ai' | 'before_restore' | 'restored'
  created_at: string
  content: DraftContent
}

/** A text for LinkedIn with its earlier versions, the oldest first. */
export interface StoredDraft {
  draft: Draft
  versions: Version[]
  /** The last attempt to publish it. */
  publication?: PublicationAttempt
}

export function newDraft(id: string, ownerId: number, content: DraftContent, at = new Date()): StoredDraft {
  const time = at.toISOString()
  const draft: Draft = {
    id,
    owner_id: ownerId,
    schema_version: 1,
    revision: 1,
    reviewed_revision: null,
    archived_at: null,
    created_at: time,
    updated_at: time,
    ...content,
  }
  // The first version is kept at once, so the original text can be restored after the first edit.
  return { draft, versions: [{ version: 1, reason: 'created', created_at: time, content }] }
}

export function contentOf(draft: Draft): DraftContent {
  const names = Object.keys(draftContent) as (keyof DraftContent)[]
  return Object.fromEntries(names.map((name) => [name, draft[name]])) as unknown as DraftContent
}

/** Gives the draft its next revision. The author's review stays valid as long as the text is the same. */
export function change({ draft }: StoredDraft, changes: Partial<Draft>): Draft {
  // `contentOf` gives the fields in a fixed order, so two texts can be compared as JSON. Revision
  // and times are not part of it.
  const before = JSON.stringify(contentOf(draft))
  // Must be read before the revision grows. A draft at revision 4 that was reviewed at 4 becomes 5
  // and 5 when archived, but 5 and null when its title changes.
  const wasReviewed = draft.reviewed_revision === draft.revision
  Object.assign(draft, changes)
  draft.revision += 1
  draft.updated_at = new Date().toISOString()
  const isReviewed = wasReviewed && JSON.stringify(contentOf(draft)) === before
  draft.reviewed_revision = isReviewed ? draft.revision : null
  return draft
}

export function keepVersion({ draft, versions }: StoredDraft, reason: Version['reason']): void {
  // Counted from the last version, not from the length: after version 201 pushes out version 1,
  // the length is 200, but the next number is 202.
  const version = (versions.at(-1)?.version ?? 0) + 1
  versions.push({ version, reason, created_at: new Date().toISOString(), content: contentOf(draft) })
  // Drops the oldest versions above the limit. Below it the count is negative, and `splice`
  // removes nothing.
  versions.splice(0, versions.length - MAX_VERSIONS)
}

export function restore(stored: StoredDraft, version: number): Draft {
  // Looked up first, because keeping the present text can push out the oldest version, which may
  // be the wanted one. An unknown version also throws here, before anything has changed.
  const content = versionOf(stored, version).content
  keepVersion(stored, 'before_restore')
  // The copy keeps the draft from sharing its lists with the stored version.
  const draft = change(stored, structuredClone(content))
  keepVersion(stored, 'restored')
  return draft
}

export function versionOf({ versions }: StoredDraft, version: number): Version {
  const found = versions.find((one) => one.version === version)
  if (!found) throw refuse(404, 'version_not_found')
  return found
}

/** Returns the drafts that match the library's filters, the last edited first. */
export function findDrafts(drafts: StoredDraft[], query: URLSearchParams): Draft[] {
  // An empty search would leave one empty word; without words, every draft matches. Otherwise each
  // word must occur somewhere in the title or topic, also inside a longer word.
  const words = (query.get('search') ?? '').toLowerCase().split(/\s+/).filter(Boolean)
  const format = query.get('format')
  const archived = query.get('archived') === 'true'
  return drafts
    .map(({ draft }) => draft)
    .filter((draft) => {
      const searched = `${draft.title} ${draft.topic}`.toLowerCase()
      return (
        (draft.archived_at !== null) === archived &&
        (!format || draft.format === format) &&
        words.every((word) => searched.includes(word))
      )
    })
    .sort((one, other) => other.updated_at.localeCompare(one.updated_at))
}
