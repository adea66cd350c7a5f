import type { FieldError } from '@shared/lib/errorDetail'

export interface ApiErrorDetails {
  /** HTTP status of the answer; 0 without an answer. */
  status: number
  code?: string | undefined
  fields?: FieldError[] | undefined
  retryAfter?: number | undefined
  body?: unknown
  stage?: string | undefined
  aborted?: true
  timeout?: true
  offline?: true
  sent?: true
  network?: true
}

/** A failed request. To show its message, use `failureText`. */
export class ApiError extends Error {
  override readonly name = 'ApiError'
  readonly status: number
  /** The server's error code. */
  declare readonly code?: string
  declare readonly fields?: FieldError[]
  /** Seconds to wait before another attempt. */
  declare readonly retryAfter?: number
  /** The whole body, if it was JSON. */
  declare readonly body?: unknown
  /** The step in which a longer operation failed. */
  declare readonly stage?: string
  /** The caller has cancelled the request. */
  declare readonly aborted?: true
  /** The request took too long. */
  declare readonly timeout?: true
  /** The window was offline; `network` is then true as well. */
  declare readonly offline?: true
  /** The network went away during the request, so the server may have got it. */
  declare readonly sent?: true
  /** The server could not be reached. */
  declare readonly network?: true

  constructor(message: string, { status, ...details }: ApiErrorDetails) {
    super(message)
    this.status = status
    for (const [key, value] of Object.entries(details)) {
      if (value !== undefined) Object.defineProperty(this, key, { value, enumerable: true })
    }
  }
}

/** Whether the window was offline when the request began, so that nothing left it. */
export const wasNeverSent = (error: unknown): boolean =>
  error instanceof ApiError && error.offline === true && !error.sent

/** Whether the server itself has answered. A proxy that can't reach it has no JSON. */
export const wasAnswered = (error: unknown): boolean =>
  error instanceof ApiError && error.status > 0 && (error.status < 500 || Boolean(error.body))

/** Whether the server may have carried out the request although it failed: no answer came, or a server error. */
export function leavesOutcomeUnknown(error: unknown): boolean {
  if (!(error instanceof ApiError)) return true
  return !wasNeverSent(error) && (error.status === 0 || error.status >= 500)
}
