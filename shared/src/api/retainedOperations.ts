import { t } from '@shared/i18n'
import { sortedByKey } from '@shared/lib/sortedByKey'
import { isRecord } from '@shared/utils/isRecord'
import { leavesOutcomeUnknown, wasNeverSent } from './ApiError'
import { OperationStreamReader } from './OperationStreamReader'

/** At most this many ids of unfinished operations are remembered. */
export const MAX_RETAINED_OPERATION_IDS = 100

/** Error codes after which the operation may still be running or may be half done. */
export const AMBIGUOUS_OPERATION_ERRORS: ReadonlySet<string> = new Set(['operation_in_progress', 'ai_failed'])

export interface RetainedOperationOptions {
  /** The answer is a stream: the operation has ended when the stream has been read. */
  stream?: boolean
  /** Codes of `AMBIGUOUS_OPERATION_ERRORS` that do end this operation. */
  terminalErrors?: readonly string[]
}

/** For operations that are over when the AI fails: the next attempt is a new one. */
export const AI_FAILURE_IS_FINAL: RetainedOperationOptions = { terminalErrors: ['ai_failed'] }

/** Ids of operations that may still be running, by scope and content. */
const retainedOperationIds = new Map<string, string>()

const answersToRepeats = new WeakSet<object>()

/** Whether an answer came for an id that had been sent before: it may tell how the earlier attempt went. */
export const answersRepeat = (answer: object): boolean => answersToRepeats.has(answer)

export function clearRetainedOperationIds(): void {
  retainedOperationIds.clear()
}

/** For operations whose outcome has become known in another way: the next call is a new operation. */
export function forgetOperations(...scopes: string[]): void {
  for (const key of retainedOperationIds.keys()) {
    if (scopes.some((scope) => key.startsWith(`${scope}:`))) retainedOperationIds.delete(key)
  }
}

export function newOperationId(): string {
  if (typeof crypto.randomUUID === 'function') return crypto.randomUUID()
  const random = Math.random().toString(36).slice(2).padEnd(8, '0')
  return `web-${Date.now().toString(36)}-${random}`
}

/**
 * Runs a costly operation under an id that the server uses to join repeats. While the outcome is unknown
 * (no answer, a server error, still running) the next call for the same work gets the same id again.
 */
export async function retainedOperation<T>(
  scope: string,
  payload: unknown,
  providedOperationId: string | null | undefined,
  execute: (operationId: string) => Promise<T>,
  { stream = false, terminalErrors = [] }: RetainedOperationOptions = {},
): Promise<T> {
  if (providedOperationId) return execute(providedOperationId)
  const key = `${scope}:${await operationPayloadFingerprint(scope, payload)}`
  const earlierId = retainedOperationIds.get(key)
  const operationId = earlierId ?? newOperationId()
  rememberOperationId(key, operationId)
  let result: T
  try {
    result = await execute(operationId)
  } catch (error) {
    // A repeat that never left tells nothing about the earlier attempt.
    const isOpen = leavesOutcomeUnknown(error) || (earlierId !== undefined && wasNeverSent(error))
    if (!isOpen) retainedOperationIds.delete(key)
    throw error
  }
  if (stream && result instanceof Response) return trackedOperationResponse(result, key) as T
  if (earlierId && isRecord(result)) answersToRepeats.add(result)
  const code = isRecord(result) && typeof result.error === 'string' ? result.error : ''
  if (!AMBIGUOUS_OPERATION_ERRORS.has(code) || terminalErrors.includes(code)) retainedOperationIds.delete(key)
  return result
}

export function rememberOperationId(key: string, operationId: string): void {
  if (!retainedOperationIds.has(key) && retainedOperationIds.size >= MAX_RETAINED_OPERATION_IDS) {
    throw new Error(
      t('Слишком много незавершённых операций. Перезапусти приложение или обратись в поддержку.'),
    )
  }
  retainedOperationIds.set(key, operationId)
}

/** Returns the same stream, and forgets the operation's id when the caller has read it to the end. */
export function trackedOperationResponse(response: Response, cacheKey: string): Response {
  if (!response.body) {
    retainedOperationIds.delete(cacheKey)
    return response
  }
  const isEventStream = response.headers.get('Content-Type')?.includes('text/event-stream') ?? false
  const reader = new OperationStreamReader(isEventStream)
  const settle = () => {
    if (reader.finished) retainedOperationIds.delete(cacheKey)
  }
  const tracked = response.body.pipeThrough(
    new TransformStream<Uint8Array, Uint8Array>({
      transform(chunk, controller) {
        reader.push(chunk)
        settle()
        controller.enqueue(chunk)
      },
      flush() {
        reader.end()
        settle()
      },
    }),
  )
  const { status, statusText, headers } = response
  return new Response(tracked, { status, statusText, headers })
}

/** Returns the same text for equal content. Files are compared by name, size, type and time. */
export function canonicalOperationPayload(value: unknown): string {
  if (value === undefined) return 'undefined'
  return JSON.stringify(value, (_key, item: unknown) => {
    if (item instanceof File) {
      const { name, size, type, lastModified } = item
      return { name, size, type, lastModified }
    }
    return isRecord(item) ? sortedByKey(item) : item
  })
}

export async function operationPayloadFingerprint(scope: string, payload: unknown): Promise<string> {
  const bytes = new TextEncoder().encode(`${scope}\n${canonicalOperationPayload(payload)}`)
  const subtle = (crypto as Partial<Crypto>).subtle
  if (!subtle) return `${bytes.length}:${fnv1a(bytes)}`
  const digest = new Uint8Array(await subtle.digest('SHA-256', bytes))
  return Array.from(digest, (byte) => byte.toString(16).padStart(2, '0')).join('')
}

/** Used where the browser offers no `crypto.subtle`, which is outside secure contexts. */
function fnv1a(bytes: Uint8Array): string {
  let hash = 2166136261
  for (const byte of bytes) hash = Math.imul(hash ^ byte, 16777619)
  return (hash >>> 0).toString(16).padStart(8, '0')
}
