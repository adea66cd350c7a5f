import { timeoutFor } from '@shared/api'
import { isRecord } from '@shared/utils/isRecord'

/** An event of the stream. `text` is the whole review so far. */
export interface ReviewEvent {
  text?: string
  /** What the server read in an uploaded file. */
  source?: { kind?: string; text?: string }
}

/** "broken": the connection ended before the review did. */
type ReviewEnd = 'complete' | 'broken' | { error: string }

/** A stream that is silent for longer has ended, whatever the connection says. */
const SILENCE_MS = timeoutFor('/roast')

/** Reads the answer to the request for a review, and calls `take` for each event. */
export async function readReviewStream(
  response: Response,
  take: (event: ReviewEvent) => void,
): Promise<ReviewEnd> {
  if (response.headers.get('Content-Type')?.includes('application/json')) {
    return { error: errorOf(await response.json()) }
  }
  const reader = response.body?.getReader()
  const decoder = new TextDecoder()
  let rest = ''
  while (reader) {
    const silence = setTimeout(() => void reader.cancel().catch(() => {}), SILENCE_MS)
    const { done, value } = await reader.read().finally(() => clearTimeout(silence))
    if (done) break
    const lines = (rest + decoder.decode(value, { stream: true })).split('\n')
    rest = lines.pop() ?? ''
    for (const line of lines) {
      if (!line.startsWith('data: ')) continue
      const data = line.slice('data: '.length)
      if (data === '[DONE]') {
        // Until it is read to the end, the operation counts as unfinished, and the next one like it would be refused.
        void readToEnd(reader)
        return 'complete'
      }
      const event = parse(data)
      const error = errorOf(event)
      if (error) {
        void reader.cancel().catch(() => {})
        return { error }
      }
      if (isRecord(event)) take(event)
    }
  }
  return 'broken'
}

const errorOf = (answer: unknown) =>
  isRecord(answer) && typeof answer.error === 'string' ? answer.error : ''

function parse(json: string): unknown {
  try {
    return JSON.parse(json)
  } catch {
    return null
  }
}

async function readToEnd(reader: ReadableStreamDefaultReader): Promise<void> {
  try {
    while (!(await reader.read()).done);
  } catch {
    // Nothing depends on it any more.
  }
}
