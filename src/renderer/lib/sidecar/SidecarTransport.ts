import { interfaceLocale } from '@shared/i18n'
import { reportCaughtError } from '@shared/lib/errorHandling'
import type { SidecarInfo } from '../../../bridge/channels'
import type { SidecarStreamEvent } from './connectionRecords'
import { openEventStream } from './openEventStream'

/** Forms of the writing studio and of the LinkedIn answers are disabled during these requests. */
const WRITING_TIMEOUT_MS = 15_000

/** An answer with a status outside 2xx. Its message is the sidecar's code, or a general text without one. */
export class SidecarRequestError extends Error {
  override readonly name = 'SidecarRequestError'

  constructor(
    message: string,
    readonly status: number,
  ) {
    super(message)
  }
}

/** True when the sidecar refused to change accounts because tasks are unfinished. */
export function isTasksUnfinished(error: unknown): boolean {
  return error instanceof SidecarRequestError && error.status === 409 && error.message === 'tasks_unfinished'
}

/** True when a request has reached its time limit. The next one to the same sidecar would, too. */
export const isSidecarHanging = (error: unknown) =>
  error instanceof DOMException && error.name === 'TimeoutError'

export interface SidecarRequestInit {
  method?: 'GET' | 'POST' | 'PUT' | 'DELETE'
  /** JSON text. */
  body?: string
  signal?: AbortSignal
}

/**
 * HTTP requests and the event stream of one running sidecar. Requests are not repeated: a restarted sidecar has a
 * new port and token, and needs a new object. A request without any answer throws the error of `fetch`.
 */
export class SidecarTransport {
  readonly baseUrl: string

  constructor(private readonly info: SidecarInfo) {
    this.baseUrl = `http://127.0.0.1:${info.port}`
  }

  sameConnection(other: SidecarTransport): boolean {
    return this.info.port === other.info.port && this.info.token === other.info.token
  }

  async request<T>(path: string, init: SidecarRequestInit = {}): Promise<T> {
    const response = await fetch(this.baseUrl + path, {
      // Otherwise Chromium holds a request back while an equal one hangs.
      cache: 'no-store',
      ...init,
      headers: {
        'Content-Type': 'application/json',
        'X-Local-Token': this.info.token,
        // For the messages of runs.
        'Accept-Language': interfaceLocale.value,
      },
    })
    if (!response.ok) {
      const body = await response.text().catch(() => '')
      throw new SidecarRequestError(errorCode(body) ?? `sidecar: ошибка ${response.status}`, response.status)
    }
    return (await response.json()) as T
  }

  /** `request` with the studio's time limit. */
  writingRequest<T>(path: string, init: SidecarRequestInit = {}): Promise<T> {
    return this.requestWithin(WRITING_TIMEOUT_MS, path, init)
  }

  /**
   * `request`, aborted when the whole answer has not arrived after `ms`. Throws a "TimeoutError" then: with an
   * "AbortError", pollers would take the request for one that nobody needs any more.
   */
  async requestWithin<T>(ms: number, path: string, init: SidecarRequestInit = {}): Promise<T> {
    const timeout = new AbortController()
    const timer = setTimeout(() => timeout.abort(), ms)
    try {
      return await this.request<T>(path, { ...init, signal: timeout.signal })
    } catch (error) {
      throw timeout.signal.aborted ? new DOMException('No answer in time', 'TimeoutError') : error
    } finally {
      clearTimeout(timer)
    }
  }

  /**
   * Opens the event stream and returns a function that closes it. A broken stream is opened again: each break calls
   * `onError`, each opening `onOpen`.
   */
  events(
    onEvent: (event: SidecarStreamEvent) => void,
    onError: () => void = () => {},
    onOpen: () => void = () => {},
  ): () => void {
    const onMessage = (data: string) => {
      const event = parseEvent(data)
      if (event === undefined) return
      try {
        onEvent(event)
      } catch (error) {
        // The next events must still arrive.
        reportCaughtError(error)
      }
    }
    const url = `${this.baseUrl}/events?token=${encodeURIComponent(this.info.token)}`
    return openEventStream(url, { onMessage, onError, onOpen })
  }
}

/** Returns undefined for a message that isn't JSON. */
function parseEvent(data: string): SidecarStreamEvent | undefined {
  try {
    return JSON.parse(data) as SidecarStreamEvent
  } catch {
    return undefined
  }
}

/** Returns the code of a refusal: `detail`, or `detail.error`. */
function errorCode(body: string): string | undefined {
  let answer: unknown
  try {
    answer = JSON.parse(body)
  } catch {
    return undefined
  }
  const detail = (answer as { detail?: unknown } | null)?.detail
  const code = typeof detail === 'object' ? (detail as { error?: unknown } | null)?.error : detail
  return typeof code === 'string' && code !== '' ? code : undefined
}
