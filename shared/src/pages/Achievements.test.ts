/*
 * Checks the achievements page: progress bars, pips for streaks, translated names and the retry
 * after a failure. `openPage` puts the given items into one group of a fixed overview, and `row`
 * finds an item by its name.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, expect, it } from 'vitest'
import { installInterfaceTranslations, setInterfaceLanguage } from '@shared/i18n'
import { fakeService, json } from '../../../test/ui/fakeService'
import Achievements from './Achievements.vue'

// The language is shared by the whole module, so it is set back to keep the English test from
// affecting those after it.
afterEach(() => setInterfaceLanguage('ru'))

const item = (name: string, kind: string, current: number, target: number, unlocked = false) => ({
  id: name,
  name,
  desc: '',
  kind,
  current,
  target,
  unlocked,
})

async function openPage(items: object[], streak = 0) {
  // The overall count is 2 of 3 whatever items are given, so the page's own bar stands at 67
  // percent in each test that uses this.
  const overview = { unlocked_count: 2, total_count: 3, streak, groups: [{ name: 'Ритм', items }] }
  fakeService(() => overview)
  const page = mount(Achievements)
  await flushPromises()
  return { page, row: (name: string) => page.findAll('li').find((row) => row.text().includes(name)) }
}

// 150 of 100 is capped at 100, and a target of 0 gives 0 instead of a division by zero. Thirds are
// rounded: 33.3 to 33 and 66.7 to 67.
it.each([
  [150, 100, 100],
  [1, 3, 33],
  [2, 3, 67],
  [0, 0, 0],
])('fills the bar of a counter at %i of %i to %i percent', async (current, target, percent) => {
  const { page, row } = await openPage([item('Счётчик', 'counter', current, target)])
  expect(row('Счётчик')?.text()).toContain(`${current}/${target}`)
  expect(row('Счётчик')?.get('.progress').attributes('style')).toContain(`: ${percent};`)
  expect(page.get('[role=progressbar]').attributes('aria-valuenow')).toBe('67')
})

it('shows a day of a streak as a pip until the streak is unlocked', async () => {
  // The second streak is unlocked although its counter says 2 of 3. The flag decides, so neither
  // pips nor numbers appear.
  const { page, row } = await openPage([item('Идёт', 'streak', 3, 7), item('Готово', 'streak', 2, 3, true)])
  const pips = row('Идёт')?.get('[aria-label="3 из 7 дней"]')
  expect(pips?.findAll('i').map((pip) => pip.classes('is-on'))).toEqual([
    ...[true, true, true],
    ...[false, false, false, false],
  ])
  expect(row('Готово')?.find('.pips').exists()).toBe(false)
  expect(row('Готово')?.text()).not.toContain('2/3')
  expect(page.text()).not.toContain('подряд')
})

it('translates the names that the catalogue knows, and leaves the others as they came', async () => {
  // `Новинка` and the words for the streak are left out of the catalogue on purpose of the check:
  // both must appear in Russian.
  installInterfaceTranslations({ Ритм: 'Rhythm', Марафон: 'Marathon' })
  setInterfaceLanguage('en')
  const { page } = await openPage([item('Марафон', 'counter', 1, 2), item('Новинка', 'counter', 1, 2)], 4)
  expect(page.findAll('h2, h3').map((heading) => heading.text())).toEqual(['Rhythm', 'Marathon', 'Новинка'])
  expect(page.get('header').text()).toContain('дней подряд4')
})

it('offers a retry after a failure', async () => {
  let answer = () => json({ detail: 'Сервис на обслуживании.' }, 503)
  // The arrow function looks up `answer` at each request, so assigning a new one below changes
  // what the retry gets. Each call also builds a new response, as a body can be read just once.
  fakeService(() => answer())
  const page = mount(Achievements)
  await flushPromises()
  expect(page.get('[role=alert]').text()).toContain('Сервис на обслуживании.')
  answer = () => json({ unlocked_count: 0, total_count: 1, streak: 0, groups: [] })
  await page.get('button').trigger('click')
  await flushPromises()
  expect(page.text()).toContain('0/1')
})
