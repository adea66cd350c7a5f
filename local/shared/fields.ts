import { isRecord } from '../../shared/src/utils/isRecord'

/**
 * Validates the body or query of a request. A `Shape` lists all keys. Each unknown key, missing key and invalid value
 * gives one `Problem`, in the service's format.
 */
interface Problem {
  loc: (string | number)[]
  type: string
  msg: string
  ctx?: Partial<Record<'min_length' | 'max_length' | 'ge' | 'le', number>>
}

type Check = (value: unknown) => { type: string; msg: string; ctx?: Problem['ctx'] } | null

export interface Field<T> {
  check: Check
  required: boolean
  /** Never set. It only carries the type of the value. */
  value?: T
}

export type Shape = Record<string, Field<unknown>>

type OptionalKeys<S extends Shape> = {
  [K in keyof S]: S[K] extends { required: false } ? K : never
}[keyof S]

type ValueOf<F> = F extends Field<infer T> ? T : never

export type Values<S extends Shape> = { [K in Exclude<keyof S, OptionalKeys<S>>]: ValueOf<S[K]> } & {
  [K in OptionalKeys<S>]?: ValueOf<S[K]>
}

type Required<T> = Field<T> & { required: true }
type Optional<T> = Field<T> & { required: false }

const field = <T>(check: Check): Required<T> => ({ check, required: true })

interface TextLimits {
  min?: number
  max?: number
  pattern?: RegExp
}

export const text = ({ min = 0, max = 20_000, pattern }: TextLimits = {}): Required<string> =>
  field((value) => {
    if (typeof value !== 'string') return { type: 'string_type', msg: 'Input should be a valid string' }
    if (pattern && !pattern.test(value)) {
      return { type: 'string_pattern_mismatch', msg: `Should match ${pattern.source}` }
    }
    if (value.length < min) {
      return { type: 'string_too_short', msg: `At least ${min} characters`, ctx: { min_length: min } }
    }
    if (value.length > max) {
      return { type: 'string_too_long', msg: `At most ${max} characters`, ctx: { max_length: max } }
    }
    return null
  })

export const flag = (): Required<boolean> =>
  field((value) =>
    typeof value === 'boolean' ? null : { type: 'bool_type', msg: 'Input should be a boolean' },
  )

export const whole = (min = Number.MIN_SAFE_INTEGER, max = Number.MAX_SAFE_INTEGER): Required<number> =>
  field((value) => {
    if (!Number.isSafeInteger(value)) return { type: 'int_type', msg: 'Input should be a valid integer' }
    const number = value as number
    if (number < min) return { type: 'greater_than_equal', msg: `Not less than ${min}`, ctx: { ge: min } }
    return number > max ? { type: 'less_than_equal', msg: `Not more than ${max}`, ctx: { le: max } } : null
  })

export const oneOf = <const T extends string>(...values: T[]): Required<T> =>
  field((value) =>
    (values as unknown[]).includes(value)
      ? null
      : { type: 'enum', msg: `Input should be ${values.join(' or ')}` },
  )

export const record = (): Required<Record<string, unknown>> =>
  field((value) => (isRecord(value) ? null : { type: 'dict_type', msg: 'Input should be an object' }))

export const anything = (): Required<unknown> => field(() => null)

export const listOf = <T>(item: Field<T>): Required<T[]> =>
  field((value) => {
    if (!Array.isArray(value)) return { type: 'list_type', msg: 'Input should be a list' }
    for (const entry of value) {
      const problem = item.check(entry)
      if (problem) return problem
    }
    return null
  })

/** The key is required, but may be null. */
export const nullable = <T>(inner: Field<T>): Required<T | null> =>
  field((value) => (value === null ? null : inner.check(value)))

/** Also takes an empty text, which is what an empty field of a form sends. */
export const emptyOr = <T>(inner: Field<T>): Required<T | ''> =>
  field((value) => (value === '' ? null : inner.check(value)))

/** The key may be left out. */
export const optional = <T>(inner: Field<T>): Optional<T> => ({ check: inner.check, required: false })

/** All problems of a JSON body, which must be an object. */
export function problemsOfBody(shape: Shape, body: unknown): Problem[] {
  return isRecord(body)
    ? problemsOf(shape, body, 'body')
    : [{ loc: ['body'], type: 'missing', msg: 'A JSON object is expected' }]
}

/** All problems of `values`. `where` is the first part of each problem's `loc`. */
export function problemsOf(
  shape: Shape,
  values: Record<string, unknown>,
  where: 'body' | 'query',
): Problem[] {
  const problems: Problem[] = []
  for (const [key, { check, required }] of Object.entries(shape)) {
    if (values[key] === undefined) {
      if (required) problems.push({ loc: [where, key], type: 'missing', msg: 'Field required' })
      continue
    }
    const problem = check(values[key])
    if (problem) problems.push({ loc: [where, key], ...problem })
  }
  for (const key of Object.keys(values)) {
    if (!Object.hasOwn(shape, key)) {
      problems.push({ loc: [where, key], type: 'extra_forbidden', msg: 'Extra inputs are not permitted' })
    }
  }
  return problems
}
