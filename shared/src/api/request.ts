import { t } from '@shared/i18n'
import {
  normalizeErrorCode,
  type ParsedDetail,
  parseErrorDetail,
  retryAfterSeconds,
  tooManyRequestsMessage,
} from '@shared/lib/errorDetail'
import { checkServiceAvailability } from '@shared/lib/serviceAvailability'
import { isRecord } from '@shared/utils/isRecord'
import { ApiError } from './ApiError'
import { apiBase, authHeader, clientHeaders, handle401 } from './config'
import { type AbortCause, linkAbort } from './linkAbort'
import { DEFAULT_TIMEOUT_MS, timeoutFor } from './timeouts'

/** The server's front refuses bodies over 10 MB; this leaves room for the framing of a form. */
export const MAX_UPLOAD_BYTES = 9 * 1024 * 1024
export const PAYLOAD_TOO_LARGE_MESSAGE = 'Файл слишком большой — максимум 9 МБ. Сожми PDF или убери картинки.'

const OFFLINE_MESSAGE = 'Нет соединения с интернетом. Проверь подключение и попробуй ещё раз.'

type PassedThrough = Pick<RequestInit, 'method' | 'body' | 'headers' | 'keepalive' | 'signal'>

export interface RequestOptions extends PassedThrough {
  /** Limit for the whole call; 0 means none. */
  timeoutMs?: number | undefined
  /** A 401 of this call must not end the user's session. */
  no401Redirect?: boolean
}

export interface SseRequestOptions extends PassedThrough {
  /** Limit for the wait for the headers; the stream itself may take as long as it needs. */
  headersTimeoutMs?: number
}

/** Calls the service and gives the parsed JSON answer. Fails with an `ApiError`. */
export async function request<T = unknown>(path: string, options: RequestOptions = {}): Promise<T> {
  const { timeoutMs = DEFAULT_TIMEOUT_MS, no401Redirect = false, signal, ...settings } = options
  assertOnline()
  const headers = serviceHeaders(settings.headers, !(settings.body instanceof FormData))
  const link = linkAbort(signal, timeoutMs)
  try {
    const response = await fetch(apiBase() + path, { ...settings, headers, signal: link.signal })
    if (!response.ok) throw await answerError(response, { headers, no401Redirect, stream: false })
    return (await response.json()) as T
  } catch (error) {
    throw probed(localizeNetworkError(error, link.cause()))
  } finally {
    link.release()
  }
}

/** Calls the service and gives the streaming answer, unread, as soon as its headers are in. */
export async function sseRequest(path: string, options: SseRequestOptions = {}): Promise<Response> {
  const { headersTimeoutMs = timeoutFor('/roast'), signal, ...settings } = options
  assertOnline()
  const headers = serviceHeaders(settings.headers)
  const link = linkAbort(signal, headersTimeoutMs)
  try {
    const response = await fetch(apiBase() + path, { ...settings, headers, signal: link.signal })
    if (!response.ok) throw await answerError(response, { headers, no401Redirect: false, stream: true })
    // The caller's signal stays linked, so that the reading can still be cancelled.
    link.stopTimer()
    return response
  } catch (error) {
    const cause = link.cause()
    link.release()
    throw probed(localizeNetworkError(error, cause))
  }
}

/** Reads JSON from outside the API base, without the user's or the client's headers. */
export async function fetchJson<T = unknown>(url: string, options: RequestOptions = {}): Promise<T> {
  const { timeoutMs = DEFAULT_TIMEOUT_MS, signal, ...settings } = options
  assertOnline()
  const link = linkAbort(signal, timeoutMs)
  try {
    const response = await fetch(url, { ...settings, signal: link.signal })
    if (!response.ok) {
      throw new ApiError(t('Ошибка ({p0})', { p0: response.status }), { status: response.status })
    }
    return (await response.json()) as T
  } catch (error) {
    throw localizeNetworkError(error, link.cause())
  } finally {
    link.release()
  }
}

function assertOnline(): void {
  if (!navigator.onLine) throw new ApiError(OFFLINE_MESSAGE, { status: 0, offline: true, network: true })
}

/** What every call to the service carries, and the call's own headers over that. */
export function serviceHeaders(own?: HeadersInit, json = false): Headers {
  const headers = new Headers(json ? { 'Content-Type': 'application/json' } : {})
  for (const [name, value] of Object.entries(clientHeaders())) headers.set(name, value)
  const auth = authHeader()
  if (auth) headers.set('Authorization', auth)
  new Headers(own).forEach((value, name) => headers.set(name, value))
  return headers
}

/** Turns a transport failure, or the stop of a call, into an error with words for the user. */
export function localizeNetworkError(error: unknown, cause?: AbortCause): unknown {
  if (cause === 'aborted') return new ApiError('Запрос отменён', { status: 0, aborted: true })
  if (cause === 'timeout') {
    return new ApiError('Превышено время ожидания запроса. Проверь соединение и попробуй ещё раз.', {
      status: 0,
      timeout: true,
    })
  }
  // `fetch` reports every lost connection as a TypeError, also while the body is being read.
  if (!(error instanceof TypeError)) return error
  return navigator.onLine
    ? new ApiError('Нет связи с сервером. Проверь интернет и попробуй ещё раз.', { status: 0, network: true })
    : new ApiError(OFFLINE_MESSAGE, { status: 0, offline: true, network: true })
}

/** Starts the health probe when a failure looks like an outage; gives the failure back. */
function probed(error: unknown): unknown {
  if (error instanceof ApiError && !error.aborted && !error.offline) {
    if (error.network || error.timeout || error.status >= 500) {
      void checkServiceAvailability(`${apiBase()}/health`)
    }
  }
  return error
}

export interface ErrorAnswer {
  body: unknown
  detail: ParsedDetail | undefined
}

/** Reads the body of a refused call, which may be anything: JSON, a proxy's page, or cut off. */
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

/** The words for a refusal that came without any. */
function silentMessage(status: number, retryAfter: number | undefined): string {
  if (status === 413) return PAYLOAD_TOO_LARGE_MESSAGE
  if (status === 429) return tooManyRequestsMessage(retryAfter)
  return status >= 500
    ? t('Ошибка сервера ({p0}). Повтори попытку через минуту, а если не пройдёт — напиши в поддержку.', {
        p0: status,
      })
    : t('Ошибка сервера ({p0})', { p0: status })
}
