/*
 * Checks the vacancy panel: when it asks for a match score, which score it shows, what it says on
 * failure and which ways to respond it offers. The faked service either answers at once or hands
 * its promises to the test, which then settles them in an order of its own.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { fakeService, json } from '../../../test/ui/fakeService'
import VacancyDetail from './VacancyDetail.vue'

const vacancy = (id: number) => ({ id, title: `Вакансия ${id}`, created_at: '', tech_stack: ['SQL'] })
const scored = (score: number) => ({ match: { score, matched_skills: ['SQL'], missing_skills: [] } })

beforeEach(() => document.body.classList.add('match'))
// The body outlives each mounted panel, so the class has to be taken off again.
afterEach(() => document.body.classList.remove('match'))

it('scores a vacancy that the user chose at once, and another one on request', async () => {
  const calls = fakeService(() => scored(81))
  const detail = mount(VacancyDetail, { props: { vacancy: vacancy(1), matchAuto: true } })
  // Turning matchAuto off does not score the vacancy already shown; that takes a press. The next
  // vacancy, set while it is off, is scored without one.
  await detail.setProps({ matchAuto: false })
  expect(calls).toHaveLength(0)
  await detail.get('.score button').trigger('click')
  await flushPromises()
  expect(detail.get('.score').text()).toContain('81')
  await detail.setProps({ vacancy: vacancy(2) })
  expect(calls.map(({ path }) => path)).toEqual(['/api/vacancies/1/match', '/api/vacancies/2/match'])
})

it('never shows the score of one vacancy beside another', async () => {
  // Keeps the resolver of every request, so that the test can answer them out of order.
  const answers: ((body: object) => void)[] = []
  fakeService(() => new Promise((resolve) => answers.push(resolve)))
  const detail = mount(VacancyDetail, { props: { vacancy: vacancy(1) } })
  await detail.setProps({ vacancy: vacancy(2) })
  // The second vacancy is answered first with 40. The late 95 belongs to the first one and must be
  // dropped.
  answers[1]?.(scored(40))
  await flushPromises()
  answers[0]?.(scored(95))
  await flushPromises()
  expect(detail.get('.score').text()).toContain('40')
})

// The request itself succeeds here, so the panel has to look at the content and not only at the
// status.
it('an answer without a score is a failure', async () => {
  fakeService(() => ({ match: null }))
  const detail = mount(VacancyDetail, { props: { vacancy: vacancy(1) } })
  await flushPromises()
  expect(detail.get('.score p').text()).toBe('Не удалось оценить совпадение')
})

// The last column tells whether a button is offered beside the message: there is one for 409 and
// 500, none for 429 and 422.
it.each([
  [429, 'Лимит оценок на сегодня исчерпан', false],
  [409, 'Для оценки нужно резюме — загрузи его на вкладке «Для меня»', true],
  [422, 'Резюме или описание вакансии слишком объёмное для оценки', false],
  [500, 'Не удалось оценить совпадение', true],
])('tells why a score failed with %i', async (status, text, hasWayOut) => {
  fakeService(() => json({}, status))
  const detail = mount(VacancyDetail, { props: { vacancy: vacancy(1) } })
  await flushPromises()
  expect(detail.get('.score p').text()).toBe(text)
  expect(detail.find('.score button').exists()).toBe(hasWayOut)
})

// An address on a subdomain of hh.ru allows responding and a link, a Telegram link brings its own
// button alone, and a script address or no address brings nothing.
it.each([
  ['https://spb.hh.ru/vacancy/1', null, ['Откликнуться через Zelvora', 'Ссылка на вакансию']],
  ['https://feed.zelvora.example/v/1', 'https://t.me/x/1', ['Открыть в Telegram']],
  ['javascript:alert(1)', null, []],
  [null, null, []],
])('offers what the vacancy at %s allows', (source_url, telegram_link, ways) => {
  fakeService()
  const props = { vacancy: { ...vacancy(1), source_url, telegram_link }, matchAuto: true }
  const detail = mount(VacancyDetail, { props })
  expect(detail.findAll('.ways :is(a, button)').map((way) => way.text())).toEqual(ways)
})
