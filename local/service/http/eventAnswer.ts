import type { ServerResponse } from 'node:http'
import { setTimeout as sleep } from 'node:timers/promises'
import { HANDLED } from '../../shared/http'

const BETWEEN_EVENTS_MS = 120

/** What a streamed answer comes to when its reader left before the end. */
export const CUT_OFF = Symbol('cut off')

/** Answers with one event for each value and the closing "[DONE]". */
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
