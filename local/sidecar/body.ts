import { problemsOfBody, type Shape, type Values } from '../shared/fields'
import { type Call, Refusal } from '../shared/http'

/** A request's JSON body, refused unless it has exactly the keys of the shape. */
export function readBody<S extends Shape>({ body }: Call, shape: S): Values<S> {
  const problems = problemsOfBody(shape, body)
  if (problems.length) throw new Refusal(422, { detail: problems })
  return body as Values<S>
}

/** A refusal with a machine code. */
export const refuse = (status: number, code: string) => new Refusal(status, { detail: code })
