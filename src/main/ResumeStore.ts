/*
 * Keeps a path and a name for each account in one JSON file, never the content of the resume
 * itself. Nothing is cached: each lookup or change reads the file again, and a change then
 * replaces it as a whole. Entries that fail validation are skipped while reading, so the next
 * write also removes them from disk.
 */
import { existsSync, readFileSync, rmSync } from 'node:fs'
import type { ResumeRef, ResumeStatus } from '../bridge/channels'
import { replaceFile } from './replaceFile'

type ResumeRefs = Record<string, ResumeRef>

interface Container {
  version: 2
  refs: ResumeRefs
}

/**
 * Ids stay text: `02` and `2` are different accounts, and an empty id is refused.
 */
export function validAccountId(id: string): boolean {
  return /^[0-9]+$/.test(id)
}

/**
 * An empty name is accepted, an empty path isn't.
 */
export function isResumeRef(value: unknown): value is ResumeRef {
  if (typeof value !== 'object' || value === null) return false
  const { path, name } = value as Record<string, unknown>
  return typeof path === 'string' && path !== '' && typeof name === 'string'
}

/** Stores the resume file that each account sends to employers' own sites. */
export class ResumeStore {
  constructor(private readonly file: string) {}

  /** Returns the valid entries, or null if the file is missing or malformed. */
  readAll(): Container | null {
    let value: unknown
    try {
      value = JSON.parse(readFileSync(this.file, 'utf8'))
    } catch {
      return null
    }
    if (typeof value !== 'object' || value === null) return null
    const { version, refs } = value as Record<string, unknown>
    if (version !== 2 || typeof refs !== 'object' || refs === null) return null
    const valid: ResumeRefs = {}
    for (const [id, ref] of Object.entries(refs) as [string, unknown][]) {
      if (validAccountId(id) && isResumeRef(ref)) valid[id] = ref
    }
    return { version: 2, refs: valid }
  }

  writeAll(refs: ResumeRefs): void {
    const container: Container = { version: 2, refs }
    replaceFile(this.file, JSON.stringify(container))
  }

  get(accountId: string): ResumeRef | null {
    return validAccountId(accountId) ? (this.readAll()?.refs[accountId] ?? null) : null
  }

  getStatus(accountId: string): ResumeStatus | null {
    const ref = this.get(accountId)
    // A pointer to a deleted file is kept and reported with `exists: false`.
    return ref && { ...ref, exists: existsSync(ref.path) }
  }

  set(accountId: string, ref: ResumeRef): void {
    if (!validAccountId(accountId) || !isResumeRef(ref)) return
    // Copies the two known fields, so that extra properties of `ref` don't reach the file. After a
    // failed read the spread adds nothing.
    this.writeAll({ ...this.readAll()?.refs, [accountId]: { path: ref.path, name: ref.name } })
  }

  clear(accountId: string): void {
    const refs = this.readAll()?.refs
    // The digit check must come before `in`, which also finds inherited names such as `toString`.
    if (!refs || !validAccountId(accountId) || !(accountId in refs)) return
    delete refs[accountId]
    if (Object.keys(refs).length > 0) this.writeAll(refs)
    else rmSync(this.file, { force: true })
  }
}
