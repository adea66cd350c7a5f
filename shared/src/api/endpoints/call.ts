import { ApiError } from '@shared/api/ApiError'
import { request, type RequestOptions } from '@shared/api/request'
import { activeHhAccount } from '@shared/lib/activeHhAccount'
import { operationErrorText } from '@shared/lib/apiErrors'
import { normalizeErrorCode } from '@shared/lib/errorDetail'
import { notifyServerStateEvent, type ServerStateEvent } from '@shared/lib/serverStateBus'
import { isRecord } from '@shared/utils/isRecord'

/**
 * Many refusals come with status 200: `ok` is false, with an error code and sometimes a text for the user. `get` and
 * `send` reject then. `exchange` returns this answer, for callers that do something of their own about a refusal.
 */
export interface Envelope {
  ok?: boolean
  error?: string | null
  message?: string | null
}

/** Lets the caller cancel a request. */
export interface CallContext {
  signal?: AbortSignal | undefined
}

type QueryValue = string | number | boolean | null | undefined

/** Builds a path with encoded parameters: ``path`/radars/${id}` ``. */
export function path(parts: TemplateStringsArray, ...values: (string | number)[]): string {
  return String.raw({ raw: parts }, ...values.map((value) => encodeURIComponent(value)))
}

/** Builds a query string. Values that are null or undefined are left out. */
export function query(values: Record<string, QueryValue>): string {
  const pairs = Object.entries(values).flatMap(([key, value]) =>
    value === null || value === undefined ? [] : [`${key}=${encodeURIComponent(value)}`],
  )
  return pairs.length ? `?${pairs.join('&')}` : ''
}

type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'

/** Sends a request, with a JSON body if it has one. Fields that are undefined are left out. */
export function exchange<T extends Envelope>(
  method: Method,
  url: string,
  body?: object,
  options: RequestOptions = {},
): Promise<T> {
  return request<T>(url, { ...options, method, ...(body && { body: JSON.stringify(body) }) })
}

/** Reads something. Rejects when the server refuses. */
export function get<T>(url: string, options?: RequestOptions): Promise<T> {
  return accepted(request<T>(url, options))
}

/** Returns the items of an answer, which may be null for an empty list. Throws if they are missing: a failure. */
export function itemsOf<List extends readonly unknown[]>(answer: { items?: List | null } | null): List | [] {
  if (answer?.items === undefined) throw new TypeError('The answer has no items.')
  return answer.items ?? []
}

/**
 * Returns an answer from which some servers leave out an empty list. Throws if it names an error, or isn't an object:
 * then it comes from something else than the service, such as the sign-in page of a public network.
 */
export function listAnswer<T extends object>(answer: T | null): T {
  if (!isRecord(answer) || answer.error) throw new TypeError('The answer is no list.')
  return answer
}

/** Returns the items of such an answer. */
export const optionalItemsOf = <List extends readonly unknown[]>(
  answer: { items?: List | null } | null,
): List | [] => listAnswer(answer).items ?? []

/** Reads a list, which the server may leave out when it is empty. */
export async function getItems<T>(url: string, options?: RequestOptions): Promise<T[]> {
  return optionalItemsOf(await get<{ items?: T[] | null } | null>(url, options))
}

/** Changes something. Rejects when the server refuses. */
export function send<T = unknown>(
  method: Method,
  url: string,
  body?: object,
  options?: RequestOptions,
): Promise<T> {
  return accepted(exchange<T & Envelope>(method, url, body, options))
}

/** Rejects with an `ApiError` when the answer is a refusal. */
export async function accepted<T>(call: Promise<T>): Promise<T> {
  const answer = await call
  if (!isRecord(answer) || answer.ok !== false) return answer
  const { error, message }: Envelope = answer
  const code = normalizeErrorCode(error)
  const text = message || operationErrorText(code) || (code ? '' : error)
  throw new ApiError(text || '', { status: 200, code, body: answer })
}

/**
 * Describes work that the server does for the active HH account, without its request naming the account. After a switch
 * the same request is other work, and after a switch back it is the former work again.
 */
export const forActiveAccount = (work: object) => ({ work, account: activeHhAccount.value ?? null })

export function idempotencyKey(operationId: string): Record<string, string> {
  return { 'Idempotency-Key': operationId }
}

/** Notifies the rest of the window when the server has answered a change. */
export async function announced<T>(event: ServerStateEvent, call: Promise<T>): Promise<T> {
  const answer = await call
  notifyServerStateEvent(event)
  return answer
}
