/*
 * Drives the client with two in-memory streams: what a test writes to `output` arrives as if the
 * browser had sent it. Each new client numbers its commands from 1, so the tests can write the
 * responses by hand.
 */
import { PassThrough } from 'node:stream'
import { expect, it, vi } from 'vitest'
import { DevToolsPipe } from './DevToolsPipe'

function openPipe() {
  const input = new PassThrough()
  const output = new PassThrough()
  return { input, output, pipe: new DevToolsPipe(input, output) }
}

it('puts messages together wherever the stream cuts them', async () => {
  const { output, pipe } = openPipe()
  const onOpen = vi.fn()
  pipe.on('Page.windowOpen', 'ours', onOpen)
  const answer = pipe.send('Browser.getVersion')
  const messages = [
    { method: 'Page.windowOpen', sessionId: 'another', params: { url: 'no' } },
    { method: 'Page.windowOpen', sessionId: 'ours', params: { url: 'Привет' } },
    { id: 1, result: { product: 'Браузер' } },
  ]
  const bytes = Buffer.from(messages.map((message) => `${JSON.stringify(message)}\0`).join(''))
  // Cuts letters of two bytes and the ends of messages alike.
  for (let start = 0; start < bytes.length; start += 3) output.write(bytes.subarray(start, start + 3))
  expect(await answer).toEqual({ product: 'Браузер' })
  expect(onOpen.mock.calls).toEqual([[{ url: 'Привет' }]])
})

it('fails what the browser refuses, and everything open or new once it has ended', async () => {
  const { output, pipe } = openPipe()
  const refused = pipe.send('Browser.close')
  const open = pipe.send('Browser.getVersion')
  // Id 1 is `Browser.close`, the first command sent. The second one, with id 2, keeps waiting.
  output.write(`${JSON.stringify({ id: 1, error: { message: 'Not allowed', data: 'here' } })}\0`)
  await expect(refused).rejects.toThrow('Browser.close: Not allowed here')
  // Destroying the stream emits `close`, which rejects the waiting command. The `send` after that
  // fails at once, without writing anything.
  output.destroy()
  await expect(open).rejects.toThrow('the browser has ended')
  await expect(pipe.send('Browser.getVersion')).rejects.toThrow('the browser has ended')
})
