/*
 * Mounts the funnel page against a fake sidecar and checks what its buttons do: the toast for each
 * outcome of a status check, whether the funnel is loaded again, and where the recruiter search
 * leads. Each test gets a new sidecar and a signed-in user, changes the answers in sidecar.on, and
 * opens the page. A test whose check should reach the sidecar must initialise the run store first;
 * the last one leaves that out on purpose.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { initAuth } from '@/auth'
import { resetRunStore, useRunStore } from '@/stores/run'
import { useToastState } from '@shared/composables/useToast'
import { dismissToasts } from '../../../test/ui/dismissToasts'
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
  dismissToasts()
})

async function openPage() {
  // Matches every path, so a navigation away from the page resolves and its target can be read
  // from the router.
  const routes = [{ path: '/:page(.*)', component: { render: () => null } }]
  const router = createRouter({ history: createMemoryHistory(), routes })
  const page = mount(FunnelPage, { global: { plugins: [router] } })
  await flushPromises()
  // Finds a button by its exact text. If there is none, nothing is clicked and nothing fails here,
  // so a wrong name only shows in the expectations that follow.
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
/**
 * Counts since the start of the test, so the load on opening the page is included.
 */
const loads = () => sidecar.calls.filter(({ path }) => path === '/api/funnel').length

// The last column is the total number of loads: 1 means only the one on opening, 2 means the page
// loaded again after the check. The first answer has no count of updates, which is shown as 0.
it.each([
  [{ ok: true, collected: 5 }, 'Проверено откликов: 5, обновлено: 0', 2],
  [{ ok: true, collected: 0, applied: 3 }, 'Новых статусов пока нет', 2],
  [{ ok: false, error: 'auth_required' }, 'Сессия hh.ru истекла — войди заново на Главной.', 1],
  [refusal(409), 'Сейчас идёт запуск — статусы обновятся после его завершения.', 1],
  // The sidecar may have sent new statuses before it failed, so the page reloads.
  [refusal(500), 'Не удалось обновить статусы.', 2],
])('tells how the check of the statuses ended: %#', async (answer, message, loaded) => {
  sidecar.on['POST /funnel/refresh'] = () => answer
  await useRunStore().init()
  const { press } = await openPage()
  await press('Проверить статусы')
  expect([toasts(), loads()]).toEqual([[message], loaded])
})

it('shows a check that goes on to whoever comes back, and then what it has brought', async () => {
  // Does nothing until the request arrives; the handler then puts the promise's resolve function
  // here, so the test decides when the check ends.
  let settle: (answer: object) => void = () => {}
  sidecar.on['POST /funnel/refresh'] = () => new Promise<object>((resolve) => (settle = resolve))
  await useRunStore().init()
  const first = await openPage()
  await first.press('Проверить статусы')
  // The request is still pending. The second page can only know of it from state that outlives the
  // first.
  first.page.unmount()

  const { page } = await openPage()
  expect(page.text()).toContain('Проверяю статусы…')
  // Taken after the second page has loaded, so the difference below counts only the reload that
  // the answer causes.
  const before = loads()
  settle({ ok: true, collected: 9, applied: 2 })
  await flushPromises()
  expect([toasts(), loads() - before]).toEqual([['Проверено откликов: 9, обновлено: 2'], 1])
  expect(page.text()).toContain('Проверить статусы')
})

// The run store is not initialised here, so the press has to end in a toast.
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
