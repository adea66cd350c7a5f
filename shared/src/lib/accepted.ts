import { apiErrorCode, operationErrorText } from '@shared/lib/apiErrors'

interface Answer {
  ok?: boolean
  error?: string | null
  message?: string | null
}

/**
 * The answer of a call, unless the server refused with status 200: that throws, with the server's words, or with
 * `fallback` when it sent only a code.
 */
export async function accepted<T extends object>(call: Promise<T>, fallback = ''): Promise<T> {
  const answer = await call
  const { ok, error, message }: Answer = answer
  if (ok !== false) return answer
  const code = apiErrorCode(error)
  throw new Error(message || operationErrorText(code) || (code ? fallback : error) || fallback)
}
