import { Refusal, type Call } from '../shared/http'
import { problemsOf, type Shape, type Values } from '../service/http/fields'

/** A request's JSON body, refused unless it has exactly the keys of the shape. */
export function readBody<S extends Shape>({ body }: Call, shape: S): Values<S> {
  if (typeof body !== 'object' || body === null || Array.isArray(body)) {
    throw new Refusal(422, { detail: [{ loc: ['body'], type: 'missing', msg: 'A JSON object is expected' }] })
  }
  const problems = problemsOf(shape, body as Record<string, unknown>, 'body')
  if (problems.length) throw new Refusal(422, { detail: problems })
  return body as Values<S>
}

/** A refusal with a machine code. */
export const refuse = (status: number, code: string) => new Refusal(status, { detail: code })
