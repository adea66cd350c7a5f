import { t } from '@shared/i18n'
import { followBrokenConnection, pathOf, recordAnswer } from '@shared/lib/brokenConnections'
import {
  normalizeErrorCode,
  type ParsedDetail,
  parseErrorDetail,
  retryAfterSeconds,
  tooManyRequestsMessage,
} from '@shared/lib/errorDetail'
import { sessionEpoch } from '@shared/lib/serverStateBus'
import { checkServiceAvailability } from '@shared/lib/serviceAvailability'
import { isRecord } from '@shared/utils/isRecord'
import { ApiError, wasAnswered } from './ApiError'
import { apiBase, authHeader, clientHeaders, handle401 } from './config'
import { type AbortCause, linkAbort } from './linkAbort'
import { DEFAULT_TIMEOUT_MS, timeoutFor } from './timeouts'

/** The server accepts 10 MB, including the rest of the form. */
export const MAX_UPLOAD_BYTES = 9 * 1024 * 1024
export const PAYLOAD_TOO_LARGE_MESSAGE = 'Файл слишком большой — максимум 9 МБ. Сожми PDF или убери картинки.'

const OFFLINE_MESSAGE = 'Нет соединения с интернетом. Проверь подключение и попробуй ещё раз.'

/** Chromium's cache holds a request back while an equal one is under way, for 20 seconds if that one hangs. */
const NO_WAITING = { cache: 'no-store' } as const

/** For a question that only shows whether the connection works again. */
const REPEAT_TIMEOUT_MS = 10_000

type PassedThrough = Pick<RequestInit, 'method' | 'body' | 'headers' | 'keepalive' | 'signal'>

export interface RequestOptions extends PassedThrough {
  /** Limit for the whole request; 0 means none. */
  timeoutMs?: number | undefined
  /** A 401 answer doesn't sign the user out. */
  no401Redirect?: boolean
}

export interface SseRequestOptions extends PassedThrough {
  /** Limit until the headers arrive. The stream itself has none. */
  headersTimeoutMs?: number
}

/**
 * Sends a request to the service and returns the JSON answer. Rejects with an `ApiError`, or with another error after a
 * 401 and when the answer isn't JSON.
 */
export async function request<T = unknown>(path: string, options: RequestOptions = {}): Promise<T> {
  const { no401Redirect = false, ...settings } = options
  const headers = serviceHeaders(settings.headers, !(settings.body instanceof FormData))
  try {
    return await receive<T>(apiBase() + path, { ...settings, headers }, (response) =>
      answerError(response, { headers, no401Redirect, stream: false }),
    )
  } catch (error) {
    throw probed(error)
  }
}

/** Sends a request to the service and returns the response as soon as its headers arrive, to read the stream. */
export async function sseRequest(path: string, options: SseRequestOptions = {}): Promise<Response> {
  const { headersTimeoutMs = timeoutFor('/roast'), signal, ...settings } = options
  assertOnline()
  const headers = serviceHeaders(settings.headers)
  const link = linkAbort(signal, headersTimeoutMs)
  try {
    const response = await fetch(apiBase() + path, {
      ...NO_WAITING,
      ...settings,
      headers,
      signal: link.signal,
    })
    if (!response.ok) throw await answerError(response, { headers, no401Redirect: false, stream: true })
    // The caller can still cancel while reading the stream.
    link.stopTimer()
    return response
  } catch (error) {
    const cause = link.cause()
    link.release()
    throw probed(localizeNetworkError(error, cause))
  }
}

/** Requests JSON from another address, without the user's token. */
export async function fetchJson<T = unknown>(url: string, options: RequestOptions = {}): Promise<T> {
  return receive<T>(
    url,
    options,
    ({ status }) => new ApiError(t('Ошибка ({p0})', { p0: status }), { status }),
  )
}

/** Sends a request and returns the JSON answer. `errorOf` makes the error of an answer that tells of one. */
async function receive<T>(
  url: string,
  { timeoutMs = DEFAULT_TIMEOUT_MS, signal, ...settings }: RequestOptions,
  errorOf: (response: Response) => Error | Promise<Error>,
): Promise<T> {
  assertOnline()
  const link = linkAbort(signal, timeoutMs)
  const init = { ...NO_WAITING, ...settings }
  const session = sessionEpoch.value
  try {
    const response = await fetch(url, { ...init, signal: link.signal })
    if (!response.ok) throw await errorOf(response)
    const answer = (await response.json()) as T
    recordAnswer(addressOf(url, timeoutMs))
    return answer
  } catch (error) {
    throw followed(localizeNetworkError(error, link.cause()), { url, init, timeoutMs, session })
  } finally {
    link.release()
  }
}

function assertOnline(): void {
  if (!navigator.onLine) throw new ApiError(OFFLINE_MESSAGE, { status: 0, offline: true, network: true })
}

/** Returns the headers of a request to the service. `own` overrides the usual ones. */
export function serviceHeaders(own?: HeadersInit, json = false): Headers {
  const headers = new Headers(json ? { 'Content-Type': 'application/json' } : {})
  for (const [name, value] of Object.entries(clientHeaders())) headers.set(name, value)
  const auth = authHeader()
  if (auth) headers.set('Authorization', auth)
  new Headers(own).forEach((value, name) => headers.set(name, value))
  return headers
}

/** Converts a network error, a time-out or a cancelled request to an `ApiError` with a text for the user. */
export function localizeNetworkError(error: unknown, cause?: AbortCause): unknown {
  if (cause === 'aborted') return new ApiError('Запрос отменён', { status: 0, aborted: true })
  if (cause === 'timeout') {
    return new ApiError('Превышено время ожидания запроса. Проверь соединение и попробуй ещё раз.', {
      status: 0,
      timeout: true,
    })
  }
  // `fetch` throws a TypeError for every lost connection, even while the body is being read.
  if (!(error instanceof TypeError)) return error
  return navigator.onLine
    ? new ApiError('Нет связи с сервером. Проверь интернет и попробуй ещё раз.', { status: 0, network: true })
    : new ApiError(OFFLINE_MESSAGE, { status: 0, offline: true, network: true, sent: true })
}

/** Checks the service's health if the error may be an outage. Returns the error. */
function probed(error: unknown): unknown {
  if (error instanceof ApiError && !error.aborted && !error.offline) {
    if (error.network || error.timeout || error.status >= 500) {
      void checkServiceAvailability(`${apiBase()}/health`)
    }
  }
  return error
}

const isFromService = (url: string) => url.startsWith(`${apiBase()}/`)

/** For requests on which the AI works for long: it would do so again for each attempt. */
const isLong = (timeoutMs: number) => timeoutMs > DEFAULT_TIMEOUT_MS

/** Each search is followed by itself, since one of them may always fail. Long ones count together. */
const addressOf = (url: string, timeoutMs: number) => (isLong(timeoutMs) ? pathOf(url) : url)

interface SentRequest {
  url: string
  init: RequestInit
  timeoutMs: number
  session: number
}

/** If the connection has broken off or the server failed, lets the pages hear when it works again. Returns the error. */
function followed(error: unknown, { url, init, timeoutMs, session }: SentRequest): unknown {
  const isRead = (init.method ?? 'GET') === 'GET' && session === sessionEpoch.value
  if (!isRead || !(error instanceof ApiError) || error.aborted || error.offline) return error
  const once = isLong(timeoutMs)
  const isFinal = once ? error.timeout || wasAnswered(error) : error.status > 0 && error.status < 500
  if (isFinal) return error
  const ask = async () => {
    const signal = AbortSignal.timeout(REPEAT_TIMEOUT_MS)
    const response = await (once ? fetch(`${apiBase()}/health`, { signal }) : fetch(url, { ...init, signal }))
    if (response.status >= 500) throw new Error(`${url} is still down`)
    return response
  }
  followBrokenConnection(addressOf(url, timeoutMs), ask, { once, isElsewhere: !isFromService(url) })
  return error
}

interface ErrorAnswer {
  body: unknown
  detail: ParsedDetail | undefined
}

/** Reads the body of an error answer. It may be JSON, a proxy's page or incomplete. */
export async function readErrorAnswer(response: Response): Promise<ErrorAnswer> {
  const body = parseJson(await response.text().catch(() => ''))
  const detail = isRecord(body) && body.detail ? parseErrorDetail(body.detail) : undefined
  return { body, detail }
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text) as unknown
  } catch {
    return null
  }
}

async function answerError(
  response: Response,
  { headers, no401Redirect, stream }: { headers: Headers; no401Redirect: boolean; stream: boolean },
): Promise<Error> {
  const { status } = response
  const { body, detail } = await readErrorAnswer(response)
  const fields = !stream && isRecord(body) ? body : {}
  const said = detail?.message ?? (fields.error ? plainText(fields.error) : '')
  if (status === 401 && !no401Redirect) return handle401(said, headers.get('Authorization') ?? '')
  const retryAfter = retryAfterSeconds(response.headers.get('Retry-After'))
  return new ApiError(said || silentMessage(status, retryAfter), {
    status,
    retryAfter,
    code: detail ? detail.code : normalizeErrorCode(fields.error),
    fields: detail?.fields,
    ...(!stream && { body, stage: typeof fields.stage === 'string' ? fields.stage : undefined }),
  })
}

function plainText(value: unknown): string {
  return typeof value === 'string' || typeof value === 'number' ? String(value) : ''
}

/** The text for an error answer that contains none for users. */
export function silentMessage(status: number, retryAfter?: number): string {
  if (status === 413) return PAYLOAD_TOO_LARGE_MESSAGE
  if (status === 429) return tooManyRequestsMessage(retryAfter)
  return status >= 500
    ? t('Ошибка сервера ({p0}). Повтори попытку через минуту, а если не пройдёт — напиши в поддержку.', {
        p0: status,
      })
    : t('Ошибка сервера ({p0})', { p0: status })
}
