import { isRecord } from '@shared/utils/isRecord'

/**
 * Reads a copy of a streamed answer to find out whether the operation has ended: an event stream with "[DONE]" at its
 * end and no error, or a plain answer that doesn't say "still in progress".
 */
export class OperationStreamReader {
  finished = false
  #decoder = new TextDecoder()
  #text = ''
  #sawError = false

  constructor(private readonly isEventStream: boolean) {}

  push(chunk: Uint8Array): void {
    this.#text += this.#decoder.decode(chunk, { stream: true })
    if (!this.isEventStream) return
    const events = this.#text.split('\n\n')
    this.#text = events.pop() ?? ''
    for (const event of events) this.#readEvent(event)
  }

  end(): void {
    if (!this.isEventStream) this.finished = errorOf(this.#text) !== 'operation_in_progress'
  }

  #readEvent(event: string): void {
    const data = event
      .split('\n')
      .filter((line) => line.startsWith('data: '))
      .map((line) => line.slice('data: '.length))
      .join('\n')
    if (data === '[DONE]') this.finished ||= !this.#sawError
    else if (errorOf(data)) this.#sawError = true
  }
}

function errorOf(json: string): unknown {
  try {
    const value: unknown = JSON.parse(json)
    return isRecord(value) ? value.error : undefined
  } catch {
    return undefined
  }
}
