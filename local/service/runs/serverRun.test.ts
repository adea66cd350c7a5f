import { afterEach, expect, it } from 'vitest'
import { startTestService, type TestService } from '../testing/callService'

let service: TestService
afterEach(() => service.close())

const status = async () => (await service.call('GET /api/apply/status')).body
const later = (minutes: number) => service.control('/set', { clockOffsetMs: minutes * 60_000 })

it('queues a run, stops it for a captcha until that is read, and reports how it ended', async () => {
  service = await startTestService('server-queue')
  expect(await status()).toMatchObject({ state: 'queued', queue_position: 12 })
  await service.call('POST /api/apply/cancel')
  expect(await status()).toMatchObject({ state: 'cancelled' })

  const start = { query: 'аналитик, капча', target_vacancies: 10 }
  await service.call('POST /api/apply', start, { 'Idempotency-Key': 'first-start' })
  await later(2)
  expect(await status()).toMatchObject({
    state: 'captcha',
    captcha_attempt: 1,
    stats: { processed_vacancies: 5 },
  })

  const { body: frame } = await service.call('GET /api/captcha')
  const answer = (text: unknown, frame_id: unknown) =>
    service.call('POST /api/captcha', { answer: text, frame_id })
  await answer('wrong', frame.frame_id)
  expect(await status()).toMatchObject({ captcha_attempt: 2, captcha_rejected: true })
  expect((await answer('wrong', frame.frame_id)).status).toBe(409)

  const { run: text } = await service.control('/pictures')
  await answer(text, (await service.call('GET /api/captcha')).body.frame_id)
  expect(await status()).toMatchObject({ state: 'running', stats: { processed_vacancies: 5 } })
  await later(4)
  expect(await status()).toMatchObject({ state: 'done', progress: 100 })
  const { body: dashboard } = await service.call('GET /api/dashboard')
  expect(dashboard.last_apply_report).toMatchObject({
    state: 'done',
    stats: { stop_reason: 'target_reached' },
  })
})
