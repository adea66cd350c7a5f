import { timeoutFor } from '@shared/api'
import { isRecord } from '@shared/utils/isRecord'

/** An event of the stream. `text` is always the whole review so far, not only the new part. */
export interface ReviewEvent {
  text?: string
  /** The text that the server has found in an uploaded file. */
  source?: { kind?: string; text?: string }
}

/** "broken" means that the connection ended before the review was complete. */
type ReviewEnd = 'complete' | 'broken' | { error: string }

/** After that long without an event, the stream counts as ended, even if the connection is still open. */
const SILENCE_MS = timeoutFor('/roast')

/** Reads a review while the server is writing it, and calls `take` for each event. */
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
        // Read the rest of the stream as well. Before its end, the request counts as unfinished, and the server would
        // refuse another one like it.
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
    // The review is complete, so an error doesn't matter any more.
  }
}
