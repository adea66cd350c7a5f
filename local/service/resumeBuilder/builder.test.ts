/*
 * Tests the resume builder at two levels: writeDraft alone, with given answers and a fixed date,
 * and a whole run through the test service. The second test is one sequence, in which the
 * interview yields a draft, the draft is spoilt and repaired, and the published resume is finally
 * selected.
 */
import { expect, it, onTestFinished } from 'vitest'
import { startTestService } from '../testing/callService'
import type { Draft } from './draft'
import { QUESTIONS } from './interview'
import { writeDraft } from './writeDraft'

const NOW = new Date('2026-06-15')
/**
 * Keys are the positions of the questions. Those not given become null, which is how a run records
 * a skipped question.
 */
const answers = (given: Partial<Record<number, string>>) => QUESTIONS.map((_, index) => given[index] ?? null)

it('writes a draft from what was said, and nothing else', () => {
  const draft = writeDraft(
    'QA-инженер',
    answers({
      0: 'в «Северном банке», тестировщик, с марта 2021 и до сих пор',
      2: 'регресс был 3 дня, стал 4 часа',
      4: 'Postman, SQL,  Jira',
      5: 'техникум связи, программирование, 2019',
      6: '180, меньше не пойду',
    }),
    NOW,
  )
  // “180” is read as thousands, the double space before Jira is dropped, and “техникум” gives the
  // level special. The company keeps the case ending in which it was said.
  expect(draft).toMatchObject({
    title: 'QA-инженер',
    salary: { amount: 180_000 },
    skills: ['Postman', 'SQL', 'Jira'],
    about: '',
    experience: [
      {
        company: 'Северном банке',
        position: 'Тестировщик',
        start: { month: 3, year: 2021 },
        end: null,
        description: 'Регресс был 3 дня, стал 4 часа.',
      },
    ],
    education: [{ institution: 'Техникум связи', faculty: 'Программирование', year: 2019, level: 'special' }],
  })
  expect(writeDraft('Бухгалтер', answers({}), NOW)).toMatchObject({
    title: 'Бухгалтер',
    salary: null,
    no_experience: true,
  })
})

it('refuses wrong dates and unchecked education, and publishes to the HH account', async () => {
  const service = await startTestService()
  onTestFinished(() => service.close())
  // Only the first space is replaced: “POST /1/turn” becomes “POST
  // /api/resume-builder/runs/1/turn”. That is why “POST ”, which starts a run, needs its trailing
  // space. A new key for each call makes the second publish a request of its own.
  const call = async (address: string, body?: unknown) =>
    (
      await service.call(address.replace(' ', ' /api/resume-builder/runs'), body, {
        'Idempotency-Key': crypto.randomUUID(),
      })
    ).body
  await call('POST ', { target_role: 'Бухгалтер', model: null })
  const { text } = await call('POST /1/suggest', { target: 'answer', question: QUESTIONS[0]?.text })
  await call('POST /1/turn', { answer: text })
  await call('POST /1/turn', { skip: true })
  const { turn } = await call('POST /1/turn', { finish: true })
  const { draft } = turn as { draft: Draft }
  const [job] = draft.experience
  // Counted from the current year, so that the date stays in the future whenever the test runs.
  const future = { ...job, start: { month: 1, year: new Date().getFullYear() + 1 } }
  expect(await call('PUT /1/draft', { draft: { ...draft, experience: [future] } })).toMatchObject({
    error: 'draft_invalid',
    errors: [{ loc: 'experience.0.start', type: 'start_in_future' }],
  })

  const school = { institution: 'МГУ', faculty: null, year: null, level: 'higher', level_confirmed: false }
  await call('PUT /1/draft', { draft: { ...draft, education: [school] } })
  expect(await call('POST /1/publish')).toEqual({ ok: false, error: 'education_unconfirmed' })
  // Restores the valid draft; publishing would otherwise be refused again.
  await call('PUT /1/draft', { draft })
  expect(await call('POST /1/publish')).toEqual({ ok: true })
  // Twelve stages of 900 ms would take 10.8 seconds. Each pause is measured from the start of the
  // publication, so a clock moved on by a minute leaves nothing to wait for in the later stages.
  await service.control('/set', { clockOffsetMs: 60_000 })
  // Polled because the publication goes on after its request has been answered.
  await expect.poll(() => call('GET /active')).toMatchObject({ run: { status: 'published' } })

  expect(await call('POST /1/select-resume')).toEqual({ ok: true })
  const { selected_resume_url: selected } = (await service.call('GET /api/settings')).body
  const { items } = (await service.call('GET /api/resumes')).body
  expect(items).toContainEqual({ url: selected, title: draft.title })
})
