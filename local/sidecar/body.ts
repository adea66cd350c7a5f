import { problemsOfBody, type Shape, type Values } from '../shared/fields'
import { type Call, Refusal } from '../shared/http'

/** Returns a request's JSON body. Throws a 422 when it doesn't match the shape exactly. */
export function readBody<S extends Shape>({ body }: Call, shape: S): Values<S> {
  const problems = problemsOfBody(shape, body)
  if (problems.length) throw new Refusal(422, { detail: problems })
  return body as Values<S>
}

/** An error answer with a code. */
export const refuse = (status: number, code: string) => new Refusal(status, { detail: code })
