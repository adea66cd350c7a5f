import type { ServerResponse } from 'node:http'
import { setTimeout as sleep } from 'node:timers/promises'
import { HANDLED } from '../../shared/http'

const BETWEEN_EVENTS_MS = 120

/** Returned when the client disconnected before the end of the stream. */
export const CUT_OFF = Symbol('cut off')

/** Streams one event per value, then "[DONE]". */
export async function sendEvents(
  response: ServerResponse,
  values: Iterable<object>,
): Promise<typeof HANDLED | typeof CUT_OFF> {
  response.writeHead(200, { 'Content-Type': 'text/event-stream; charset=utf-8', 'Cache-Control': 'no-store' })
  for (const value of values) {
    if (response.destroyed) return CUT_OFF
    response.write(`data: ${JSON.stringify(value)}\n\n`)
    await sleep(BETWEEN_EVENTS_MS)
  }
  if (response.destroyed) return CUT_OFF
  response.end('data: [DONE]\n\n')
  return HANDLED
}
