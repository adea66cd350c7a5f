import { request, type RequestOptions } from '@shared/api/request'
import { notifyServerStateEvent, type ServerStateEvent } from '@shared/lib/serverStateBus'

/** Many refusals come with status 200: `ok` is false, with an error code and sometimes a text for the user. */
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

export function get<T>(url: string, options?: RequestOptions): Promise<T> {
  return request<T>(url, options)
}

/** Sends a request with a JSON body. Fields that are undefined are left out. */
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

/** Notifies the rest of the window when the server has answered a change. */
export async function announced<T>(
  event: ServerStateEvent,
  call: Promise<T>,
  happened: (answer: T) => boolean = () => true,
): Promise<T> {
  const answer = await call
  if (happened(answer)) notifyServerStateEvent(event)
  return answer
}
