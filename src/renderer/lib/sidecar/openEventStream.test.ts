/*
 * Checks the stream parser with awkward input and the reopening of a broken stream, with fake
 * timers and a stubbed `fetch`.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { createMessageParser, openEventStream } from './openEventStream'

it('reads messages as the standard says, however the text is cut', () => {
  // Only two messages come out: the comment, the named event and the id give none, and the last
  // text lacks its closing blank line.
  const text =
    ': hello\n\ndata: один\r\n\r\nevent: ping\ndata: named\n\ndata:a\rdata: b\r\rid: 7\n\ndata: cut off'
  const whole = createMessageParser()(text)
  const parse = createMessageParser()
  // Here the two halves of a CRLF arrive in separate calls.
  const pieces = [...text].flatMap((character) => parse(character))
  expect([whole, pieces]).toEqual([
    ['один', 'a\nb'],
    ['один', 'a\nb'],
  ])
})

it('opens a broken stream again, until it is closed', async () => {
  vi.useFakeTimers()
  const open = vi.fn(() => Promise.resolve(new Response('data: 1\n\n')))
  vi.stubGlobal('fetch', open)
  const told: string[] = []
  const close = openEventStream('http://127.0.0.1/events', {
    onMessage: (data) => told.push(data),
    onError: () => told.push('error'),
    onOpen: () => told.push('open'),
  })
  await vi.advanceTimersByTimeAsync(0)
  open.mockRejectedValueOnce(new TypeError('refused'))
  await vi.advanceTimersByTimeAsync(2000)
  // The first stream ends at once, the retry after 1000 ms is refused, and the one at 2000 ms
  // opens and ends: seven entries from three requests.
  expect(told).toEqual(['open', '1', 'error', 'error', 'open', '1', 'error'])
  close()
  await vi.advanceTimersByTimeAsync(5000)
  expect([told.length, open.mock.calls.length]).toEqual([7, 3])
})

afterEach(() => {
  vi.useRealTimers()
})
