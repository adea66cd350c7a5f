import { request, type RequestOptions } from '@shared/api/request'
import { notifyServerStateEvent, type ServerStateEvent } from '@shared/lib/serverStateBus'

/** Many answers refuse with status 200: `ok` false, a machine code and sometimes words for the user. */
export interface Envelope {
  ok?: boolean
  error?: string | null
  message?: string | null
}

/** What a page or a poller passes to be able to abandon a call. */
export interface CallContext {
  signal?: AbortSignal | undefined
}

type QueryValue = string | number | boolean | null | undefined

/** Builds a path with its parameters encoded: ``path`/radars/${id}` ``. */
export function path(parts: TemplateStringsArray, ...values: (string | number)[]): string {
  return String.raw({ raw: parts }, ...values.map((value) => encodeURIComponent(value)))
}

/** The query string of the values that are neither null nor missing, in their order. */
export function query(values: Record<string, QueryValue>): string {
  const pairs = Object.entries(values).flatMap(([key, value]) =>
    value === null || value === undefined ? [] : [`${key}=${encodeURIComponent(value)}`],
  )
  return pairs.length ? `?${pairs.join('&')}` : ''
}

export function get<T>(url: string, options?: RequestOptions): Promise<T> {
  return request<T>(url, options)
}

/** Sends a changing call; `body` travels as JSON, and fields without a value stay out of it. */
export function send<T>(
  method: 'POST' | 'PUT' | 'PATCH' | 'DELETE',
  url: string,
  body?: object,
  options: RequestOptions = {},
): Promise<T> {
  return request<T>(url, { ...options, method, ...(body && { body: JSON.stringify(body) }) })
}

export function idempotencyKey(operationId: string): Record<string, string> {
  return { 'Idempotency-Key': operationId }
}

/** Tells the window about a server-side change once the server has answered. */
export async function announced<T>(
  event: ServerStateEvent,
  call: Promise<T>,
  happened: (answer: T) => boolean = () => true,
): Promise<T> {
  const answer = await call
  if (happened(answer)) notifyServerStateEvent(event)
  return answer
}
