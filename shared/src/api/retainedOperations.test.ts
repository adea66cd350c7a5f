import { beforeEach, expect, it, vi } from 'vitest'
import { ApiError } from './ApiError'
import { createApi } from './createApi'
import {
  canonicalOperationPayload,
  retainedOperation,
  type RetainedOperationOptions,
} from './retainedOperations'

beforeEach(() => createApi(() => ''))

/** Returns the id that is sent for an operation. */
async function idFor(
  payload: unknown,
  outcome: () => unknown = () => ({ ok: true }),
  options?: RetainedOperationOptions,
): Promise<string> {
  let sent = ''
  const run = (id: string) => {
    sent = id
    return Promise.resolve().then(outcome)
  }
  const result = await retainedOperation('apply', payload, undefined, run, options).catch(() => undefined)
  if (result instanceof Response) await result.text()
  return sent
}

const fails = (details: ConstructorParameters<typeof ApiError>[1]) => () => {
  throw new ApiError('', details)
}
const stream =
  (text: string, type = 'text/event-stream; charset=utf-8') =>
  () => {
    const bytes = new TextEncoder().encode(text)
    // Split inside a letter and inside an event.
    const chunks = [bytes.slice(0, 9), bytes.slice(9)]
    const body = new ReadableStream({
      start(controller) {
        for (const chunk of chunks) controller.enqueue(chunk)
        controller.close()
      },
    })
    return new Response(body, { headers: { 'Content-Type': type } })
  }

it.each<[string, boolean, () => unknown, RetainedOperationOptions?]>([
  ['a time-out', true, fails({ status: 0, timeout: true })],
  ['a cancelled call', true, fails({ status: 0, aborted: true })],
  ['a server error', true, fails({ status: 502 })],
  ['a call that never left', false, fails({ status: 0, offline: true, network: true })],
  ['a network that went away', true, fails({ status: 0, offline: true, sent: true, network: true })],
  ['a refusal', false, fails({ status: 400 })],
  ['a result', false, () => ({ ok: true })],
  ['a running operation', true, () => ({ ok: false, error: 'operation_in_progress' })],
  ['a failed generation', true, () => ({ error: 'ai_failed' })],
  [
    'a failed generation that is final',
    false,
    () => ({ error: 'ai_failed' }),
    { terminalErrors: ['ai_failed'] },
  ],
  ['a finished stream', false, stream('data: {"text":"Ж"}\n\ndata: [DONE]\n\n'), { stream: true }],
  ['a stream that was cut off', true, stream('data: {"text":"Ж"}\n\n'), { stream: true }],
  ['a stream with an error', true, stream('data: {"error":"ai"}\n\ndata: [DONE]\n\n'), { stream: true }],
  [
    'a plain answer instead of a stream',
    true,
    stream('{"error":"operation_in_progress"}', 'application/json'),
    { stream: true },
  ],
  [
    'a plain refusal instead of a stream',
    false,
    stream('{"error":"limit"}', 'application/json'),
    { stream: true },
  ],
])('after %s the next call for the same work keeps the id: %s', async (_title, kept, outcome, options) => {
  const first = await idFor({ query: 'vue', target: 10 }, outcome, options)
  const second = await idFor({ target: 10, query: 'vue' })
  expect(first).toMatch(/^[\da-f-]{36}$/)
  expect(second === first).toBe(kept)
})

it('keeps the id of an attempt that may have arrived when the next one finds the window offline', async () => {
  const first = await idFor('run', fails({ status: 0, offline: true, sent: true, network: true }))
  await idFor('run', fails({ status: 0, offline: true, network: true }))
  expect(await idFor('run')).toBe(first)
})

it('passes a stream on as it came', async () => {
  const text = 'data: {"text":"Жду"}\n\ndata: [DONE]\n\n'
  const run = () => Promise.resolve(stream(text)())
  const answer = await retainedOperation('roast', {}, undefined, run, { stream: true })
  expect(answer.headers.get('Content-Type')).toContain('event-stream')
  expect(await answer.text()).toBe(text)
})

it('calls that start together send one id, and a given id is left alone', async () => {
  const ids: string[] = []
  const run = async (id: string) => {
    ids.push(id)
    await vi.waitUntil(() => ids.length > 1)
  }
  await Promise.all([1, 2].map(() => retainedOperation('apply', 'same', undefined, run)))
  await retainedOperation('apply', 'same', 'mine', run)
  expect(ids).toEqual([ids[0], ids[0], 'mine'])
})

it('holds at most a hundred open operations, and none of the session before', async () => {
  const open = fails({ status: 500 })
  const first = await idFor(0, open)
  for (let work = 1; work < 100; work++) await idFor(work, open)
  const run = vi.fn()
  await expect(retainedOperation('apply', 'one more', undefined, run)).rejects.toThrow('Слишком много')
  expect(run).not.toHaveBeenCalled()
  expect(await idFor(0, open)).toBe(first)
  createApi(() => '')
  expect(await idFor(0)).not.toBe(first)
})

it('describes a file by what identifies it, and other work by its content', () => {
  const file = new File(['%PDF'], 'cv.pdf', { type: 'application/pdf', lastModified: 5 })
  expect(
    canonicalOperationPayload({ preset: 'it', model: undefined, file, list: [{ b: 1, a: 2 }, undefined] }),
  ).toBe(
    '{"file":{"name":"cv.pdf","size":4,"type":"application/pdf","lastModified":5},"list":[{"a":2,"b":1},null],"preset":"it"}',
  )
  expect(canonicalOperationPayload(undefined)).not.toBe(canonicalOperationPayload('undefined'))
})
