import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { initAuth } from '@/auth'
import { resetRunStore, useRunStore } from '@/stores/run'
import { useToastState } from '@shared/composables/useToast'
import { fakeSidecar, refusal } from '../../../test/ui/fakeSidecar'
import FunnelPage from './FunnelPage.vue'

let sidecar: ReturnType<typeof fakeSidecar>
const stages = { sent: 0, viewed: 1, invited: 0, interview: 0, offer: 0, declined: 0 }
const card = { id: 5, vacancy_title: 'Аналитик', employer: 'Полдень', vacancy_url: 'https://hh.ru/vacancy/5' }

beforeEach(async () => {
  sidecar = fakeSidecar()
  sidecar.on['GET /api/funnel'] = () => ({ stages, cards: { viewed: [{ ...card, outcome: 'viewed' }] } })
  await initAuth()
})
afterEach(() => {
  resetRunStore()
  for (const { id } of useToastState().toasts.value) useToastState().dismiss(id)
})

async function openPage() {
  const routes = [{ path: '/:page(.*)', component: { render: () => null } }]
  const router = createRouter({ history: createMemoryHistory(), routes })
  const page = mount(FunnelPage, { global: { plugins: [router] } })
  await flushPromises()
  const press = async (name: string) => {
    await page
      .findAll('button')
      .find((button) => button.text() === name)
      ?.trigger('click')
    await flushPromises()
  }
  return { page, router, press }
}
const toasts = () => useToastState().toasts.value.map(({ message }) => message)
const loads = () => sidecar.calls.filter(({ path }) => path === '/api/funnel').length

it.each([
  [{ ok: true, collected: 5 }, 'Проверено откликов: 5, обновлено: 0', 2],
  [{ ok: true, collected: 0, applied: 3 }, 'Новых статусов пока нет', 2],
  [{ ok: false, error: 'auth_required' }, 'Сессия hh.ru истекла — войди заново на Главной.', 1],
  [refusal(409), 'Сейчас идёт запуск — статусы обновятся после его завершения.', 1],
  [refusal(500), 'Не удалось обновить статусы.', 1],
])('tells how the check of the statuses ended: %#', async (answer, message, loaded) => {
  sidecar.on['POST /funnel/refresh'] = () => answer
  await useRunStore().init()
  const { press } = await openPage()
  await press('Проверить статусы')
  expect([toasts(), loads()]).toEqual([[message], loaded])
})

it('sends nothing before the engine is there, and opens the search for a recruiter with the vacancy', async () => {
  const { press, router } = await openPage()
  await press('Проверить статусы')
  expect(toasts()).toEqual(['Приложение ещё запускается — попробуй через пару секунд.'])
  await press('Найти рекрутёра')
  expect(router.currentRoute.value).toMatchObject({
    path: '/networking',
    query: {
      company: 'Полдень',
      role: 'recruiter',
      vacancy_title: 'Аналитик',
      vacancy_url: 'https://hh.ru/vacancy/5',
    },
  })
})
