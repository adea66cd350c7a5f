import { newOperationId } from '@shared/api'
import { timeoutFor } from '@shared/api/timeouts'

/** After this time an operation that is still "in progress" is given up. */
export const STALE_OPERATION_MS = timeoutFor('/interview/prep')

/**
 * A repeated request normally continues the operation that the server is still working on. When the server has said
 * "in progress" for too long, the next attempt gets an id of its own and starts anew.
 */
export function useStaleOperations() {
  const inProgressSince = new Map<string, number>()

  /** Call it with the code of each answer and failure. */
  function noteOutcome(scope: string, code: string | undefined): void {
    if (code !== 'operation_in_progress') inProgressSince.delete(scope)
    else if (!inProgressSince.has(scope)) inProgressSince.set(scope, Date.now())
  }

  /** Returns an id for the next request, or undefined while the former operation may still end. */
  function staleRetryKey(scope: string): string | undefined {
    const since = inProgressSince.get(scope)
    if (since === undefined || Date.now() - since < STALE_OPERATION_MS) return undefined
    inProgressSince.delete(scope)
    return newOperationId()
  }

  return { noteOutcome, staleRetryKey }
}
