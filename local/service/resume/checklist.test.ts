/*
 * Checks against a running test service that reading or writing a checklist under another user's
 * id is refused with 409, while the owner's own requests succeed.
 */
import { expect, it, onTestFinished } from 'vitest'
import { startTestService } from '../testing/callService'

it('saves a checklist only to the user whose it is', async () => {
  const service = await startTestService()
  onTestFinished(() => service.close())
  const { user_id: owner } = (await service.call('GET /api/auth/me')).body
  // No such user has to exist: the id is only compared with the caller's own.
  const other = Number(owner) + 1
  const refused = { status: 409, body: { detail: 'checklist_owner_changed' } }
  expect(await service.call(`GET /api/resume-checklist?owner_id=${other}`)).toMatchObject(refused)
  expect(
    await service.call('PUT /api/resume-checklist', { checked: ['v2_photo'], owner_id: other }),
  ).toMatchObject(refused)
  await service.call('PUT /api/resume-checklist', { checked: ['v2_location'], owner_id: owner })
  expect((await service.call(`GET /api/resume-checklist?owner_id=${String(owner)}`)).body).toEqual({
    checked: ['v2_location'],
  })
})
