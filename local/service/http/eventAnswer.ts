import type { ServerResponse } from 'node:http'
import { setTimeout as sleep } from 'node:timers/promises'
import { HANDLED } from '../../shared/http'

const BETWEEN_EVENTS_MS = 50

/** Returned when the stream ended before its "[DONE]". */
export const CUT_OFF = Symbol('cut off')
/** In place of a value: breaks the connection. */
export const BREAK_OFF = Symbol('break off')

/** Streams one event per value, then "[DONE]". An event with an `error` is the last one. */
export async function sendEvents(
  response: ServerResponse,
  values: Iterable<object | typeof BREAK_OFF>,
): Promise<typeof HANDLED | typeof CUT_OFF> {
  response.writeHead(200, { 'Content-Type': 'text/event-stream; charset=utf-8', 'Cache-Control': 'no-store' })
  for (const value of values) {
    if (response.destroyed) return CUT_OFF
    if (value === BREAK_OFF) {
      response.destroy()
      return CUT_OFF
    }
    const event = Buffer.from(`data: ${JSON.stringify(value)}\n\n`)
    const cut = withinLetter(event)
    response.write(event.subarray(0, cut))
    await sleep(BETWEEN_EVENTS_MS / 2)
    response.write(event.subarray(cut))
    await sleep(BETWEEN_EVENTS_MS / 2)
    if ('error' in value) response.end()
  }
  if (response.destroyed || response.writableEnded) return CUT_OFF
  response.end('data: [DONE]\n\n')
  return HANDLED
}

/** Networks cut a stream anywhere. This is a place in the second half, within a Russian letter if there is one. */
function withinLetter(bytes: Buffer): number {
  const middle = bytes.length >> 1
  const cut = bytes.subarray(middle).findIndex((byte) => (byte & 0xc0) === 0x80)
  return middle + Math.max(0, cut)
}
