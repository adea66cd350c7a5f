import { api, type ApplyStatus } from '@shared/api'
import { onServerStateEvent } from './serverStateBus'

/** The one status request that may be on its way, shared by all who ask meanwhile. */
interface Flight {
  request: AbortController
  readers: Set<symbol>
  answer: Promise<ApplyStatus>
}

let flight: Flight | undefined

export const abortError = (message = 'Aborted') => new DOMException(message, 'AbortError')

/** Reads how the run on the server stands. A reader can withdraw alone; the last one takes the request along. */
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

/** Completes when the request that is on its way now has ended, however it ends. */
export async function waitForApplyStatusRequest(): Promise<void> {
  await flight?.answer.catch(() => {})
}

/** Gives up the request on its way: the next reader begins a new one. */
export function resetApplyStatusRequests(): void {
  const dropped = flight
  flight = undefined
  dropped?.request.abort()
}

onServerStateEvent((event) => {
  if (event === 'session-reset' || event === 'hh-session-switched') resetApplyStatusRequests()
})
