import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { MarketStats } from '@shared/api'
import { fakeService, json, type RecordedCall } from '../../../test/ui/fakeService'
import Market from './Market.vue'

const STATS: MarketStats = {
  total_found: 12,
  with_salary_count: 3,
  salary_min: null,
  salary_median: 90_000,
  salary_max: null,
  competition_level: '',
  by_month: [{ month: '2026-05', total: 12 }],
  best_days: [],
  source_distribution: [{ name: 'hh', count: 12 }],
  experience: [],
  schedule: [],
  top_skills: [],
  top_employers: [],
}

let answer: (call: RecordedCall) => Response | object | Promise<object>

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  answer = () => ({ stats: STATS })
})
afterEach(() => vi.useRealTimers())

async function openPage() {
  const calls = fakeService((call) =>
    call.path.startsWith('/api/market')
      ? answer(call)
      : { items: [{ id: 1, name: 'Мой запрос', search_query: 'бариста' }] },
  )
  const page = mount(Market)
  await flushPromises()
  const field = page.get('input')
  return {
    page,
    press: async (name: string) => {
      await page
        .findAll('button')
        .find((button) => button.text() === name)
        ?.trigger('click')
      await flushPromises()
    },
    search: async (text: string) => {
      await field.setValue(text)
      await field.trigger('submit')
      await flushPromises()
    },
    type: (text: string) => field.setValue(text),
    pause: async (ms: number) => {
      await vi.advanceTimersByTimeAsync(ms)
      await flushPromises()
    },
    asked: () =>
      calls
        .filter(({ path }) => path.startsWith('/api/market'))
        .map(({ path }) => decodeURIComponent(path.split('?')[1] ?? '')),
  }
}

it('repeats the analysis once after several changes of the filters', async () => {
  const { page, press, search, pause, asked } = await openPage()
  await press('Telegram')
  await press('Telegram')
  await pause(300)
  expect(asked()).toEqual([])

  await search(' бариста ')
  expect(page.text()).toContain('бариста · 90 дней · hh.ru, СберРабота, VK Team, Авито, Telegram')
  await press('hh.ru')
  await pause(200)
  await press('30 дней')
  await press('30 дней')
  await pause(249)
  expect(asked()).toEqual(['query=бариста&days=90'])
  await pause(1)
  expect(asked().slice(1)).toEqual(['query=бариста&sources=sberrabota,vkteam,avito,telegram&days=30'])
})

it('keeps the last source', async () => {
  const { press, search, pause, asked } = await openPage()
  for (const source of ['hh.ru', 'Telegram', 'СберРабота', 'VK Team']) await press(source)
  await search('бариста')
  await press('Авито')
  await pause(300)
  expect(asked()).toEqual(['query=бариста&sources=avito&days=90'])
})

it('removes the result as soon as the query changes, and drops late answers', async () => {
  const { page, press, search, type, pause, asked } = await openPage()
  let finish: (answer: object) => void = () => {}
  answer = () => new Promise<object>((resolve) => (finish = resolve))
  await search('бариста')
  await type('бар')
  finish({ stats: STATS })
  await pause(0)
  expect(page.text()).not.toContain('Медиана ЗП')
  await press('6 мес.')
  await pause(300)
  expect(asked()).toHaveLength(1)

  answer = () => ({ stats: STATS })
  await press('Мой запрос')
  expect(page.text()).toContain('бариста · 180 дней')
  expect(page.text()).not.toContain('Мой запрос')
})

it('leaves out what the service doesn’t know', async () => {
  const { page, search } = await openPage()
  answer = () => ({ stats: { ...STATS, best_days: null, top_skills: null } })
  await search('бариста')
  expect(page.text()).toContain('Источники')
  for (const title of ['Зарплатный диапазон', 'Динамика', 'Дни публикации', 'Топ'])
    expect(page.text()).not.toContain(title)
  answer = () => ({ stats: { ...STATS, total_found: 0 } })
  await search('бариста')
  expect(page.text()).toContain('Вакансий не найдено')
  expect(page.text()).not.toContain('Медиана ЗП')
})

it.each([
  [{ error: 'Запрос слишком общий.' }, 'Запрос слишком общий.'],
  [json({ detail: 'Сервис на обслуживании.' }, 503), 'Сервис на обслуживании.'],
  [{}, 'Ошибка загрузки'],
])('offers a retry after %o', async (failure, text) => {
  const { page, press, search } = await openPage()
  answer = () => failure
  await search('бариста')
  expect(page.get('[role=alert]').text()).toContain(text)
  answer = () => ({ stats: STATS })
  await press('Повторить')
  expect(page.text()).toContain('Медиана ЗП')
})
