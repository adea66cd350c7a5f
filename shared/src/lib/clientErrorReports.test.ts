/*
 * Sends errors through the reporter and reads the recorded calls to see which reports go out and
 * what they contain.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fakeService, type RecordedCall } from '../../../test/ui/fakeService'
import { sendClientError } from './clientErrorReports'

let calls: RecordedCall[]
let now = 0
const messages = () => calls.map(({ body }) => (body as { message: string }).message)

beforeEach(() => {
  // The list of sent reports outlives a test. Starting each one an hour later puts earlier reports
  // outside the one-minute window.
  vi.useFakeTimers({ now: (now += 3_600_000) })
  calls = fakeService()
})
afterEach(() => {
  vi.useRealTimers()
  window.location.hash = ''
})

it('a storm of failures becomes a few reports', () => {
  for (let i = 0; i < 100; i++) sendClientError('render', new Error('same'))
  sendClientError('error', new Error('same'))
  vi.advanceTimersByTime(61_000)
  sendClientError('render', new Error('same'))
  // One report for the hundred equal errors, one for the other kind, and one more after the minute
  // has passed.
  expect(calls).toHaveLength(3)
  for (let i = 0; i < 15; i++) sendClientError('render', `${i}`)
  // The last "same" report still counts towards the ten of this minute, so only 9 of the 15 go
  // out: 3 + 9 = 12.
  expect(calls).toHaveLength(12)
})

it('says what failed and where, but not what the user had typed into the address', () => {
  window.location.hash = '#/vacancies?q=secret'
  sendClientError('render', new RangeError('x'.repeat(600)), 'setup function')
  // "RangeError: " takes 12 of the 500 characters, which leaves 488 for the text.
  expect(calls[0]?.body).toMatchObject({
    kind: 'render',
    message: `RangeError: ${'x'.repeat(488)}`,
    info: 'setup function',
    path: expect.stringMatching(/#\/vacancies$/) as string,
    stack: expect.stringContaining('RangeError') as string,
    app: 'desktop',
  })
  sendClientError('unhandledrejection', { reason: 1 })
  sendClientError('unhandledrejection', undefined)
  expect(messages().slice(1)).toEqual(['{"reason":1}', 'undefined'])
})

it('survives whatever was thrown', () => {
  // The second value gets as far as its stack: a number has no `slice`, so the call throws and the
  // outer catch has to swallow it.
  for (const thrown of [Object.create(null), Object.assign(new Error(), { message: null, stack: 5 })]) {
    expect(() => sendClientError('error', thrown)).not.toThrow()
  }
})

it.each([
  new DOMException('stopped', 'AbortError'),
  Object.assign(new Error('Запрос отменён'), { aborted: true }),
  new Error('ResizeObserver loop completed with undelivered notifications.'),
])('%s is no failure', (error) => {
  sendClientError('error', error)
  expect(calls).toEqual([])
})
