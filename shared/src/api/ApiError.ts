import type { FieldError } from '@shared/lib/errorDetail'

export interface ApiErrorDetails {
  /** HTTP status of the answer; 0 when no answer arrived. */
  status: number
  code?: string | undefined
  fields?: FieldError[] | undefined
  retryAfter?: number | undefined
  body?: unknown
  stage?: string | undefined
  aborted?: true
  timeout?: true
  offline?: true
  network?: true
}

/** The failure of a server call. Its message is the user's text, in Russian source form: show it through `t`. */
export class ApiError extends Error {
  override readonly name = 'ApiError'
  readonly status: number
  /** Machine code of the refusal. */
  declare readonly code?: string
  declare readonly fields?: FieldError[]
  /** Seconds to wait before a repeat can succeed. */
  declare readonly retryAfter?: number
  /** The whole error body when it was JSON. */
  declare readonly body?: unknown
  /** The step of a server operation that failed. */
  declare readonly stage?: string
  /** The caller cancelled. */
  declare readonly aborted?: true
  /** The call's own time limit passed. */
  declare readonly timeout?: true
  /** The window knew that it was offline; `network` is then set too. */
  declare readonly offline?: true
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
