/*
 * Checks the settings endpoints, and those for vacancy counts, chat replies and areas, through a
 * test service. The tests save and then read back, because one save can be refused in part and
 * stored in part. Several tests depend on their scenario: `accounts` has two HH accounts to switch
 * between, and `first` has none.
 */
import { afterEach, expect, it } from 'vitest'
import { startTestService, type TestService } from '../testing/callService'

let service: TestService
afterEach(() => service.close())

const save = async (changes: object) => (await service.call('PUT /api/settings', changes)).body
const read = async () => (await service.call('GET /api/settings')).body

it('keeps filters, wishes and resume per HH account, and the letter for the user', async () => {
  service = await startTestService('accounts')
  const before = await read()
  // The first account is the active one at the start, which the last check of this test confirms.
  const [first, second] = (await service.call('GET /api/hh/sessions')).body.items as { id: number }[]
  const resume = 'https://hh.ru/resume/1b77e09cff0b7e32'
  // One save mixes keys of both owners: the fixed letter belongs to the user, the other three to
  // the active account.
  expect(
    await save({
      salary_min: 300_000,
      selected_resume_url: resume,
      cover_letter_prompt: 'Коротко',
      fixed_cover_letter: 'Привет!',
    }),
  ).toEqual({
    ok: true,
  })

  // After the switch the account's keys are empty, but the fixed letter is still there.
  await service.call(`PUT /api/hh/sessions/${second?.id}/activate`)
  expect(await read()).toMatchObject({
    hh_session_id: second?.id,
    filters: { salary_min: null, min_match_score: null },
    selected_resume_url: null,
    cover_letter_prompt: '',
    fixed_cover_letter: 'Привет!',
  })
  // The second account is active while the request expects the first, as from a page that was
  // loaded before the switch.
  expect(await save({ selected_resume_url: resume, expected_hh_session_id: first?.id })).toMatchObject({
    ok: false,
  })

  // Switching back shows that the first account kept its values.
  await service.call(`PUT /api/hh/sessions/${first?.id}/activate`)
  expect(await read()).toMatchObject({
    filters: { salary_min: 300_000 },
    selected_resume_url: resume,
    cover_letter_prompt: 'Коротко',
  })
  // An empty string clears the resume and the letter. For the match score, -1 means no minimum.
  await save({ selected_resume_url: '', fixed_cover_letter: '', min_match_score: -1 })
  expect(await read()).toMatchObject({ selected_resume_url: null, fixed_cover_letter: null })
  expect(before.hh_session_id).toBe(first?.id)
})

it('refuses filters without an HH account, and still writes the other keys', async () => {
  service = await startTestService('first')
  // The refusal concerns the salary only. The language in the same request must still be saved,
  // which the read below checks.
  expect(await save({ salary_min: 100_000, interface_language: 'en' })).toMatchObject({
    ok: false,
    reason: 'no_active_session',
  })
  expect(await read()).toMatchObject({
    interface_language: 'en',
    hh_session_id: null,
    filters: { salary_min: null },
  })
})

it('counts vacancies, and names the filter that leaves none', async () => {
  service = await startTestService()
  const count = async (query: string, filters?: object) =>
    (await service.call('POST /api/vacancies/count-preview', { query, filters })).body
  // Both counts use the same area, so only the search mode can make the difference between them.
  const all = await count('аналитик данных', { search_mode: 'wide', area_codes: '113' })
  const narrowed = await count('аналитик данных', { search_mode: 'strict', area_codes: '113' })
  expect(all.ok).toBe(true)
  expect(narrowed.count).toBeGreaterThan(0)
  expect(narrowed.count).toBeLessThan(all.count as number)
  // No filter leaves fewer vacancies than the minimum salary, so it is named.
  expect(await count('аналитик данных', { salary_min: 900_000, only_with_salary: true })).toMatchObject({
    count: 0,
    culprit: { key: 'salary_min' },
  })
  // Nothing fits this query even in the wide mode, so no filter is to blame.
  expect(await count('фывпрлдж', { salary_min: 200_000 })).toMatchObject({ count: 0, culprit: null })
})

it.each([
  ['accounts', { has_session: true, enabled: true }, 200],
  ['first', { has_session: false, enabled: false }, 409],
])('flips the chat replies only with an HH account (%s)', async (scenario, status, answer) => {
  service = await startTestService(scenario)
  expect((await service.call('GET /api/robot-reply')).body).toMatchObject(status)
  // One call toggles: with an account, true becomes false. Without one, the 409 leaves the value
  // at false, so both cases end the same.
  expect((await service.call('PUT /api/robot-reply')).status).toBe(answer)
  expect((await service.call('GET /api/robot-reply')).body.enabled).toBe(false)
})

it.each([
  ['Sochi', 'Сочи'],
  ['armen', 'Армения'],
  ['дону', 'Ростов-на-Дону'],
])('finds an area by a word of its name in either language: %s', async (typed, name) => {
  service = await startTestService()
  const { body } = await service.call(`GET /api/locations/suggest?text=${encodeURIComponent(typed)}`)
  // The arrays must have equal length, so this also checks that no other area matches.
  expect(body.items).toMatchObject([{ text: name }])
})
