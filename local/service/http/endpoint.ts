import { problemsOf, problemsOfBody, type Shape, type Values } from '../../shared/fields'
import { type Call, Refusal } from '../../shared/http'
import type { Person } from '../people'
import { readFile, type SentFile } from './sentFile'

export interface Request<B extends Shape, Q extends Shape> extends Omit<Call, 'body' | 'query'> {
  body: Values<B>
  query: Values<Q>
  /** For endpoints with `file`; null when the form has none. */
  file: SentFile | null
}

interface Spec<B extends Shape, Q extends Shape> {
  /** The keys of the JSON body. When left out, a request with a body is refused. */
  body?: B
  /** Accepts requests without any body, too. */
  mayLackBody?: boolean
  /** The keys of the query. All values are texts. */
  query?: Q
  /** Accepts requests without an `X-Client-Platform` header, which a few callers don't send. */
  anyClient?: boolean
  /** Takes a form with a file in place of a JSON body. */
  file?: boolean
}

interface SignedInSpec<B extends Shape, Q extends Shape> extends Spec<B, Q> {
  /** Needs an `Idempotency-Key`; see `Operations`. */
  operation?: boolean | 'streamed'
  answer: (request: Request<B, Q>, person: Person) => unknown
}

interface OpenSpec<B extends Shape, Q extends Shape> extends Spec<B, Q> {
  answer: (request: Request<B, Q>) => unknown
}

/** One method of one path. `answer` returns the JSON of a 200, or `HANDLED`, or throws a `Refusal`. */
export interface Endpoint {
  method: string
  path: string
  signedIn: boolean
  anyClient: boolean
  file: boolean
  operation: boolean | 'streamed'
  /** `person` is null only when `signedIn` is false. */
  answer: (call: Call, person: Person | null) => unknown
}

function split(address: string): { method: string; path: string } {
  const [method = '', path = ''] = address.split(' ')
  return { method, path: `/api${path}` }
}

function read<B extends Shape, Q extends Shape>(call: Call, spec: Spec<B, Q>): Request<B, Q> {
  const query = Object.fromEntries(call.query)
  const problems = problemsOf(spec.query ?? {}, query, 'query')
  if (spec.body && !(spec.mayLackBody && call.body === undefined))
    problems.push(...problemsOfBody(spec.body, call.body))
  else if (!spec.body && !spec.file && call.body !== undefined) {
    problems.push({ loc: ['body'], type: 'extra_forbidden', msg: 'No body expected' })
  }
  if (problems.length) throw new Refusal(422, { detail: problems })
  return {
    ...call,
    body: (call.body ?? {}) as Values<B>,
    query: query as Values<Q>,
    file: spec.file ? readFile(call.body) : null,
  }
}

/** An endpoint that needs a sign-in. `address` is the method and the path below `/api`. */
export function endpoint<B extends Shape = Shape, Q extends Shape = Shape>(
  address: string,
  spec: SignedInSpec<B, Q>,
): Endpoint {
  return {
    ...split(address),
    signedIn: true,
    anyClient: spec.anyClient ?? false,
    file: spec.file ?? false,
    operation: spec.operation ?? false,
    answer: (call, person) => {
      if (!person) throw new Error(`${address} was reached without a sign-in`)
      return spec.answer(read(call, spec), person)
    },
  }
}

/** An endpoint that needs no sign-in. */
export function openEndpoint<B extends Shape = Shape, Q extends Shape = Shape>(
  address: string,
  spec: OpenSpec<B, Q>,
): Endpoint {
  return {
    ...split(address),
    signedIn: false,
    anyClient: spec.anyClient ?? false,
    file: spec.file ?? false,
    operation: false,
    answer: (call) => spec.answer(read(call, spec)),
  }
}

/** An error answer with a code and, if the user should read one, a message. */
export const refuse = (status: number, error: string, message?: string, headers?: Record<string, string>) =>
  new Refusal(status, { detail: message ? { error, message } : error }, headers)
