/*
 * Stands in for the sidecar's client in tests, with documents kept in memory. Reading and creating
 * go through `#answer`, while changes to an existing document go through `#write`, which checks
 * the revision and keeps the replaced state. Both record the request and then wait for
 * `beforeAnswer`, where a test can delay an answer or lose it. By then the change is already
 * stored, so a lost answer leaves a newer document behind.
 */
import {
  type SidecarClient,
  SidecarRequestError,
  type WritingContent,
  type WritingDraft,
  type WritingListFilters,
} from '@/lib/SidecarClient'
import { writingContent } from '@/lib/writingContent'
import type { ProfileTextAnswer } from '@shared/lib/profileTools'

export const OWNER = 42

/** Stores documents in memory as the sidecar does. Requests with an outdated revision are refused. */
export class DraftSidecar {
  readonly documents = new Map<string, WritingDraft>()
  /**
   * The replaced states, by id and revision. After a save based on revision 1, the key ends in 1
   * and revision 2 is in `documents`; the current revision is never in here.
   */
  readonly #former = new Map<string, WritingDraft>()
  /** The names of the requests that have arrived. */
  readonly requests: string[] = []
  /** Called after a request was carried out and before it is answered. If it throws, the answer is lost. */
  beforeAnswer: (request: string) => Promise<void> | void = () => {}
  profile: ProfileTextAnswer = { ok: true, text: 'Аналитик' }

  /**
   * The cast is needed because only some of the client's methods exist here. Calling another one
   * fails at run time.
   */
  readonly client = () => Promise.resolve(this as unknown as SidecarClient)

  /**
   * Throws unless there is exactly one document, so a test also notices an unwanted second one.
   */
  only(): WritingDraft {
    const [document, ...others] = this.documents.values()
    if (!document || others.length) throw new Error(`${this.documents.size} documents`)
    return document
  }

  writingList({ offset = 0 }: WritingListFilters) {
    // Only `offset` is used. The other filters have no effect, so archived documents are listed
    // too.
    const drafts = [...this.documents.values()]
    return this.#answer('list', {
      owner_id: OWNER,
      drafts: drafts.slice(offset, offset + 50),
      total: drafts.length,
    })
  }

  writingGet(id: string) {
    return this.#answer('get', this.#stored(id))
  }

  writingCreate(id: string, owner: number, content: WritingContent) {
    const now = new Date().toISOString()
    // If the id exists, the stored document is returned and `content` is ignored. A repeated
    // request therefore creates no second document, and its answer can have a revision above 1.
    const draft: WritingDraft = this.documents.get(id) ?? {
      ...content,
      id,
      owner_id: owner,
      schema_version: 1,
      revision: 1,
      reviewed_revision: null,
      archived_at: null,
      created_at: now,
      updated_at: now,
    }
    this.documents.set(id, draft)
    return this.#answer('create', draft)
  }

  /**
   * A review applies to the revision that this save creates: saving revision 3 as reviewed stores
   * revision 4 with `reviewed_revision` 4. Any other save clears it.
   */
  writingSave(id: string, _owner: number, revision: number, content: WritingContent, reviewed = false) {
    return this.#write('save', id, revision, {
      ...content,
      reviewed_revision: reviewed ? revision + 1 : null,
    })
  }

  /**
   * Without content, only the revision increases.
   */
  writingCheckpoint(id: string, _owner: number, revision: number, content?: WritingContent) {
    return this.#write('checkpoint', id, revision, content ?? {})
  }

  writingArchive(id: string, _owner: number, revision: number, archived: boolean) {
    return this.#write('archive', id, revision, { archived_at: archived ? new Date().toISOString() : null })
  }

  /** `version` is the revision to restore. The texts of all revisions are kept. */
  writingRestore(id: string, _owner: number, revision: number, version: number) {
    return this.#write('restore', id, revision, writingContent(this.#former.get(`${id} ${version}`)!))
  }

  writingVersions(...[id, , version]: Parameters<SidecarClient['writingVersions']>) {
    const draft = this.#former.get(`${id} ${version}`)
    return this.#answer('versions', { owner_id: OWNER, versions: [], total: 0, draft })
  }

  scrapeLinkedInProfile() {
    return this.#answer('profile', this.profile)
  }

  #stored(id: string): WritingDraft {
    const draft = this.documents.get(id)
    if (!draft) throw new SidecarRequestError('draft_not_found', 404)
    return draft
  }

  async #write(request: string, id: string, revision: number, changes: Partial<WritingDraft>) {
    const draft = this.#stored(id)
    this.requests.push(request)
    // Nothing is awaited between this check and storing the result, so of two overlapping requests
    // with the same revision the first wins and the second gets a conflict.
    if (draft.revision !== revision) throw new SidecarRequestError('revision_conflict', 409)
    this.#former.set(`${id} ${revision}`, draft)
    // A new object is made, so the state kept in `#former` and documents returned earlier don't
    // change.
    const next = { ...draft, ...changes, revision: revision + 1 }
    this.documents.set(id, next)
    await this.beforeAnswer(request)
    return next
  }

  async #answer<T>(request: string, answer: T): Promise<T> {
    this.requests.push(request)
    await this.beforeAnswer(request)
    return answer
  }
}
