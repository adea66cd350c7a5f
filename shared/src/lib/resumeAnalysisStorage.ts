import type { ResumeSectionKey, ResumeSections, RewriteResult } from '@shared/api'
import { isRecord } from '@shared/utils/isRecord'
import { quietly } from '@shared/utils/quietly'
import { notifyServerStateEvent, onServerStateEvent } from './serverStateBus'
import { decodeJwtPayload } from './session'

/** Whose reviews are read and written: a user with an HH account. It is dead for good once either changes. */
export interface AnalysisScope {
  readonly ownerId: number
  /** Null without an HH account. */
  readonly accountId: number | null
  readonly sessionVersion: number
}

/** What came of writing edits to HH. */
export interface ApplyResult extends RewriteResult {
  /** Sections that HH hasn't taken although they were sent. */
  refused?: ResumeSectionKey[]
}

/** Which edits are to be applied. Jobs are named by their place in the resume. */
interface StoredTicks {
  title: boolean
  skills: boolean
  about: boolean
  experienceIdx: number[]
}

/** The plan of edits as it was before the AI wrote a section anew. */
export type ReplacedPlans = Partial<
  Record<'skills' | 'experience', { proposed: ResumeSections | null; ticks: StoredTicks }>
>

/** A review of a resume, with all that came of it. */
export interface RoastRunRecord {
  version: number
  ownerId: number
  accountId: number | null
  /** The time of the last write. */
  timestamp: number
  runId: string
  /** Empty if none was chosen. */
  resumeUrl: string
  sourceKind?: 'resume' | 'pdf' | 'text' | null
  /** The reviewed text, unless it is a resume on HH. */
  sourceText?: string | null
  requiredSections?: ResumeSectionKey[]
  modelId?: string | null
  preset?: string
  /** "complete" once the whole review has arrived. */
  status: 'streaming' | 'complete'
  /** It ended without a word, and the user knows why: there is nothing to bring back. */
  isRefused?: boolean
  roastText: string
  /** The proposed edits, and what HH had before them. */
  proposed?: ResumeSections | null
  previous?: ResumeSections | null
  comments?: string
  /** The user has changed the proposed edits. */
  hasOwnEdits?: boolean
  replaced?: ReplacedPlans
  /** Without them, all edits are ticked. */
  ticks?: StoredTicks
  previewStatus?: 'pending' | 'complete' | 'error'
  previewError?: string
  appliedResult?: ApplyResult | null
  /** What was written to HH. */
  appliedSections?: ResumeSections | null
}

/** What a page saves. The other fields are added here. */
export type RoastRunData = Omit<RoastRunRecord, 'version' | 'ownerId' | 'accountId' | 'timestamp'>

const STORAGE_PREFIX = 'resumeAnalysis:v2'
const VERSION = 2
const TTL_MS_COMPLETE = 48 * 60 * 60 * 1000
const TTL_MS_STREAMING = 10 * 60 * 1000
const SAVE_THROTTLE_MS = 500

let sessionVersion = 0
onServerStateEvent((event) => {
  if (event === 'session-reset' || event === 'hh-session-switched') sessionVersion++
})

export const analysisSessionVersion = (): number => sessionVersion

const isOwnerId = (id: unknown): id is number => Number.isSafeInteger(id) && (id as number) >= 1

export function createAnalysisScope(ownerId: unknown, accountId: number | null): AnalysisScope | null {
  return isOwnerId(ownerId) ? { ownerId, accountId, sessionVersion } : null
}

export function isAnalysisScopeActive(scope: AnalysisScope | null | undefined): scope is AnalysisScope {
  return scope?.sessionVersion === sessionVersion && isOwnerId(scope.ownerId)
}

/** The end of all storage keys that belong to a scope. */
export const scopeKey = ({ ownerId, accountId }: AnalysisScope) => `${ownerId}:${accountId ?? 'none'}`

const keyOf = (scope: AnalysisScope) => `${STORAGE_PREFIX}:${scopeKey(scope)}`

/** Whether a review is stored for anybody. That is known before it is known whose page it is. */
export const hasAnyAnalysis = (): boolean =>
  quietly(() => Object.keys(localStorage).some((key) => key.startsWith(STORAGE_PREFIX))) ?? false

/** Returns the stored review, or null if there is none that is valid and recent. */
export function loadAnalysis(scope: AnalysisScope | null): RoastRunRecord | null {
  if (!isAnalysisScopeActive(scope)) return null
  const stored = quietly(() => JSON.parse(localStorage.getItem(keyOf(scope)) ?? 'null') as unknown)
  if (!isRecordOf(scope, stored)) return null
  const ttl = stored.status === 'complete' ? TTL_MS_COMPLETE : TTL_MS_STREAMING
  if (Date.now() - stored.timestamp <= ttl) return stored
  clearAnalysis(scope)
  return null
}

function isRecordOf(scope: AnalysisScope, stored: unknown): stored is RoastRunRecord {
  return (
    isRecord(stored) &&
    stored.version === VERSION &&
    stored.ownerId === scope.ownerId &&
    stored.accountId === scope.accountId &&
    typeof stored.runId === 'string' &&
    stored.runId !== '' &&
    (stored.status === 'streaming' || stored.status === 'complete') &&
    Number.isFinite(stored.timestamp)
  )
}

export function saveAnalysis(scope: AnalysisScope | null, data: RoastRunData): void {
  if (isAnalysisScopeActive(scope)) write(scope, data, Date.now())
}

function write(scope: AnalysisScope, data: RoastRunData, timestamp: number): void {
  const { ownerId, accountId } = scope
  const record: RoastRunRecord = { ...data, version: VERSION, ownerId, accountId, timestamp }
  quietly(() => localStorage.setItem(keyOf(scope), JSON.stringify(record)))
}

/** A review from before the user had linked any HH account moves to the one that they have now. */
export function adoptAnalysis(scope: AnalysisScope | null): void {
  if (!isAnalysisScopeActive(scope) || scope.accountId === null) return
  const withoutAccount = { ...scope, accountId: null }
  const record = loadAnalysis(withoutAccount)
  clearAnalysis(withoutAccount)
  const latest = loadAnalysis(scope)?.timestamp ?? 0
  if (record?.roastText && record.timestamp > latest) {
    write(scope, { ...record, resumeUrl: '' }, record.timestamp)
  }
}

/** Changes the stored review if it still is this one, not a later one. */
export function updateAnalysis(
  scope: AnalysisScope | null,
  runId: string,
  patch: Partial<RoastRunData>,
): void {
  const stored = loadAnalysis(scope)
  if (stored?.runId === runId) saveAnalysis(scope, { ...stored, ...patch, runId })
}

export function clearAnalysis(scope: AnalysisScope | null): void {
  if (isAnalysisScopeActive(scope)) quietly(() => localStorage.removeItem(keyOf(scope)))
}

let lastThrottled = { key: '', at: 0 }

/** For a text that is still arriving: updates the stored review, but drops calls that come too soon. */
export function saveAnalysisThrottled(scope: AnalysisScope | null, data: RoastRunData): void {
  if (!isAnalysisScopeActive(scope)) return
  const key = `${keyOf(scope)}:${data.runId}`
  const now = Date.now()
  if (key === lastThrottled.key && now - lastThrottled.at < SAVE_THROTTLE_MS) return
  lastThrottled = { key, at: now }
  updateAnalysis(scope, data.runId, data)
}

// In front ends that keep the sign-in token in local storage, another window can sign a different user in. The browser
// tells only the other windows of a change; the key is null when everything was removed.
window.addEventListener('storage', ({ key, oldValue, newValue, storageArea }) => {
  if (storageArea !== localStorage) return
  if (key === null || (key === 'jwt_token' && !isSameUser(oldValue, newValue))) {
    notifyServerStateEvent('session-reset')
  }
})

function isSameUser(oldToken: string | null, newToken: string | null): boolean {
  if (oldToken === newToken) return true
  const user = decodeJwtPayload(oldToken)?.sub
  return user !== undefined && user === decodeJwtPayload(newToken)?.sub
}
