import { api, type ApplyStatus } from '@shared/api'
import { onServerStateEvent } from './serverStateBus'

/** The status request under way. There is at most one; later callers share it. */
interface Flight {
  request: AbortController
  readers: Set<symbol>
  answer: Promise<ApplyStatus>
}

let flight: Flight | undefined

export const abortError = (message = 'Aborted') => new DOMException(message, 'AbortError')

/** Requests the status of the run on the server. The request is aborted only when all its callers have aborted. */
export async function readApplyStatus(signal?: AbortSignal): Promise<ApplyStatus> {
  if (signal?.aborted) throw abortError()
  const joined = (flight ??= takeOff())
  const reader = Symbol()
  joined.readers.add(reader)
  return new Promise((resolve, reject) => {
    const leave = () => {
      joined.readers.delete(reader)
      signal?.removeEventListener('abort', withdraw)
    }
    const withdraw = () => {
      leave()
      if (joined.readers.size === 0 && flight === joined) resetApplyStatusRequests()
      reject(abortError())
    }
    signal?.addEventListener('abort', withdraw)
    joined.answer.finally(leave).then(resolve, reject)
  })
}

function takeOff(): Flight {
  const request = new AbortController()
  const { signal } = request
  const answer = api
    .getApplyStatus({ signal })
    .then((status) => {
      if (signal.aborted) throw abortError()
      return status
    })
    .finally(() => {
      if (flight?.request === request) flight = undefined
    })
  return { request, readers: new Set(), answer }
}

/** Resolves when the request under way has ended, with or without success. */
export async function waitForApplyStatusRequest(): Promise<void> {
  await flight?.answer.catch(() => {})
}

/** Aborts the request under way; the next caller starts a new one. */
export function resetApplyStatusRequests(): void {
  const dropped = flight
  flight = undefined
  dropped?.request.abort()
}

onServerStateEvent((event) => {
  if (event === 'session-reset' || event === 'hh-session-switched') resetApplyStatusRequests()
})
