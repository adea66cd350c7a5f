/*
 * Follows one edit of a resume through the service: it is applied, reported as undoable, undone
 * and then refused a second undo. The steps build on each other, and the resume is read again
 * after each change to compare all its sections.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startTestService, type TestService } from '../testing/callService'

let service: TestService
beforeAll(async () => {
  service = await startTestService()
})
afterAll(() => service.close())

const resume_url = 'https://hh.ru/resume/8f2ac1d4ff0b7e31'
const undo = (snapshot_id?: unknown) => service.call('POST /api/resume/undo', { snapshot_id })

/**
 * Null asks for all four sections. Despite the route's name, they are the resume's current text.
 */
async function onHh() {
  const asked = { section_keys: null, resume_url }
  return (await service.call('POST /api/rewrite/preview/previous', asked)).body.previous
}

it('writes the sections that were sent and no others, and takes them back once', async () => {
  const before = await onHh()
  // A null leaves the job at that position alone, so only the second of three changes and the
  // message counts 1.
  const sections = { title: 'Аналитик', experience: [null, { description: 'Дашборды' }, null] }
  const applied = await service.call('POST /api/rewrite/apply', { sections, model: null, resume_url })
  expect(applied.body).toMatchObject({ ok: true, message: 'Обновлено: заголовок, опыт (1).', can_undo: true })
  const [first, , third] = (before as { experience: unknown[] }).experience
  expect(await onHh()).toEqual({
    ...(before as object),
    title: 'Аналитик',
    experience: [first, { description: 'Дашборды' }, third],
  })

  const snapshot = applied.body.snapshot_id
  expect((await service.call('GET /api/resume/undo/status')).body).toEqual({
    can_undo: true,
    snapshot_id: snapshot,
  })
  // Both requests are sent at once, so the second arrives while the first is still in its pause.
  const [undone, repeated] = await Promise.all([undo(snapshot), undo(snapshot)])
  expect([undone.status, repeated.body.error]).toEqual([200, 'undo_in_progress'])
  expect(await onHh()).toEqual(before)
  expect((await undo(snapshot)).body.error).toBe('snapshot_mismatch')
}, 15_000)
