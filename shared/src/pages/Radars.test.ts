import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { createApi, type Radar, type RadarPayload } from '@shared/api'
import { forgetDrafts, keptDrafts } from '@shared/lib/keptDrafts'
import { notifyServerStateEvent } from '@shared/lib/serverStateBus'
import { fakeService, json, type RecordedCall } from '../../../test/ui/fakeService'
import Radars from './Radars.vue'

const DAILY = { mode: 'apply', run_hour: 7, run_minute: 0, weekdays: null, hh_session_id: 1 } as const

let radars: Radar[]
let settings: object
/** Takes the place of an answer. */
let special: Record<string, (call: RecordedCall) => Response | object | Promise<Response | object>>

beforeEach(() => {
  radars = [
    { ...DAILY, id: 1, name: 'Утро', query: 'бариста', is_active: 1 },
    { ...DAILY, id: 2, name: null, query: 'кассир', is_active: 0 },
  ]
  settings = { filters: { salary_min: 90_000 }, hh_session_id: 1, selected_resume_url: null }
  special = {}
  localStorage.clear()
  createApi(() => 'Bearer token')
})
afterEach(() => {
  createApi(() => '')
  notifyServerStateEvent('session-reset')
  forgetDrafts()
})

function answer(call: RecordedCall) {
  const path = call.path.replace('/api', '')
  const own = special[`${call.method} ${path}`]
  if (own) return own(call)
  if (call.method === 'GET' && path === '/radars') return { radars: [...radars] }
  if (path === '/settings') return settings
  if (path === '/apply/status') return { state: 'unknown', progress: 0, message: null, stats: null }
  if (path.startsWith('/resumes'))
    return { ok: true, items: [{ url: 'https://hh.ru/resume/1', title: 'Бариста' }] }
  return { ok: true, items: [] }
}

async function openPage(address = '/radars') {
  const calls = fakeService(answer)
  const router = createRouter({
    history: createMemoryHistory(),
    routes: ['/radars', '/platform', '/hh-accounts'].map((path) => ({ path, component: {} })),
  })
  await router.push(address)
  const page = mount(Radars, { attachTo: document.body, global: { plugins: [router] } })
  await flushPromises()
  const query = () => page.get<HTMLInputElement>('form input')
  return {
    page,
    router,
    query,
    sent: (method: string, path: string) =>
      calls.filter((call) => call.method === method && call.path === `/api${path}`),
    /** Clicks the last button of that name: a dialog's comes after the page's. */
    async press(name: string, within: ParentNode = document) {
      const found = [...within.querySelectorAll('button')].filter(
        (button) => button.textContent.trim() === name,
      )
      if (!found.length) throw new Error(`no button "${name}" in: ${document.body.textContent}`)
      found.at(-1)?.click()
      await flushPromises()
    },
    card: (index: number) => page.findAll('article')[index]?.element as HTMLElement,
    switches: () =>
      page.findAll<HTMLInputElement>('article input[role=switch]').map(({ element }) => element),
  }
}

const lost = () => Promise.reject<object>(new TypeError('Failed to fetch'))

it('switches a radar once for a double click, and back when the server refuses', async () => {
  let finish!: (answer: object) => void
  special['PUT /radars/1'] = () => new Promise<object>((resolve) => (finish = resolve))
  const { switches, sent, page } = await openPage()
  switches()[0]?.click()
  switches()[0]?.click()
  await flushPromises()
  expect(sent('PUT', '/radars/1').map(({ body }) => body)).toEqual([{ is_active: false }])
  expect(switches()[0]?.checked).toBe(false)
  finish({ ok: false, error: 'busy' })
  await flushPromises()
  expect(switches()[0]?.checked).toBe(true)
  expect(page.text()).toContain('Не удалось изменить статус')
})

it.each([
  [
    'the server has switched it',
    () => (radars = radars.map((each) => ({ ...each, is_active: 1 }))),
    true,
    false,
  ],
  ['nobody knows', () => (special['GET /radars'] = lost), true, true],
  ['the network is gone', () => vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false), true, true],
])('never shows a radar as off that may apply: no answer, and %s', async (_, then, on, complains) => {
  special['PUT /radars/2'] = () => {
    then()
    return lost()
  }
  const { switches, page } = await openPage()
  switches()[1]?.click()
  await flushPromises()
  expect(switches()[1]?.checked).toBe(on)
  expect(page.find('[role=alert]').exists()).toBe(complains)
})

it('creates one radar although the answer is lost', async () => {
  special['POST /radars'] = ({ body }) => {
    const { filters, ...rest } = body as RadarPayload
    const saved = Object.fromEntries(Object.entries(filters).map(([key, value]) => [`filter_${key}`, value]))
    radars.push({ ...rest, ...saved, id: 3, is_active: 1 })
    return lost()
  }
  const { page, press, query, sent } = await openPage()
  await query().setValue('бармен')
  await press('Создать запуск')
  expect(page.findAll('article')).toHaveLength(3)
  expect(query().element.value).toBe('')
  expect(sent('POST', '/radars')[0]?.body).toMatchObject({ filters: { salary_min: 90_000 } })
})

it('creates one radar when the connection goes before the answer, and the user tries again', async () => {
  special['POST /radars'] = ({ body }) => {
    const { filters, ...sent } = body as RadarPayload
    radars.push({ ...DAILY, ...sent, filter_salary_min: filters.salary_min, id: 3, is_active: 1 })
    special['GET /radars'] = lost
    return lost()
  }
  const { query, press, sent, page } = await openPage()
  await query().setValue('пекарь')
  await press('Создать запуск')
  expect(page.text()).toContain('Создать запуск')
  delete special['GET /radars']
  await query().setValue('кондитер')
  await press('Создать запуск')
  expect(sent('POST', '/radars')).toHaveLength(1)
  expect(sent('PUT', '/radars/3')).toMatchObject([{ body: { query: 'кондитер' } }])
})

it('an edited radar is saved although the answer is lost, also when it belongs to another HH account now', async () => {
  const { page, press, card, query, sent } = await openPage()
  await press('Изменить', card(0))
  await query().setValue('бармен')
  special['PUT /radars/1'] = () => {
    delete special['PUT /radars/1']
    radars = radars.slice(1)
    return lost()
  }
  await press('Сохранить')
  expect(sent('PUT', '/radars/1').map(({ body }) => body)).toEqual(
    Array(2).fill(expect.objectContaining({ query: 'бармен' })),
  )
  expect([query().element.value, page.find('[role=alert]').exists()]).toEqual(['', false])
})

it('saves only the user’s edits of a radar that has been changed elsewhere meanwhile', async () => {
  const { press, card, query, sent } = await openPage()
  await press('Изменить', card(0))
  await query().setValue('бармен')
  radars[0] = { ...radars[0]!, name: 'Вечер', daily_apply_cap: 5, filter_salary_min: 70_000 }
  await press('Сохранить')
  expect(sent('PUT', '/radars/1')[0]?.body).toMatchObject({
    query: 'бармен',
    name: 'Вечер',
    daily_apply_cap: 5,
    selected_resume_url: 'https://hh.ru/resume/1',
    filters: { salary_min: 70_000 },
  })
})

it('undoing an edit that may have arrived before the connection broke is saved, too', async () => {
  const { press, card, query, sent } = await openPage()
  await press('Изменить', card(0))
  await query().setValue('бармен')
  special['PUT /radars/1'] = () => {
    radars[0] = { ...radars[0]!, query: 'бармен' }
    return lost()
  }
  await press('Сохранить')
  delete special['PUT /radars/1']
  await query().setValue('бариста')
  await press('Сохранить')
  expect(sent('PUT', '/radars/1').at(-1)?.body).toMatchObject({ query: 'бариста' })
})

it('keeps the filters of a radar when those of the account are not known', async () => {
  radars[0]!.filter_salary_min = 120_000
  settings = { hh_session_id: 1 }
  const { page, press, card, sent } = await openPage()
  await press('Изменить', card(0))
  await page.get('form button[aria-expanded]').trigger('click')
  await press('Скопировать из настроек аккаунта')
  expect(page.text()).toContain('Не удалось загрузить настройки аккаунта')
  await press('Сохранить')
  expect(sent('PUT', '/radars/1')[0]?.body).toMatchObject({ filters: { salary_min: 120_000 } })
})

it('asks before another radar takes the place of unsaved changes', async () => {
  const { press, card, query, sent } = await openPage()
  // What the form filled in by itself is no change.
  await press('Изменить', card(0))
  await query().setValue('бариста OR бармен')
  await press('Изменить', card(1))
  await press('Продолжить редактирование')
  expect(query().element.value).toBe('бариста OR бармен')
  special['PUT /radars/1'] = () => ({ ok: false, error: 'radar_limit' })
  await press('Изменить', card(1))
  await press('Сохранить и продолжить')
  expect(document.querySelector('[role=alertdialog]')?.textContent).toContain('Максимум 10 запусков')
  delete special['PUT /radars/1']
  await press('Сохранить и продолжить')
  expect(query().element.value).toBe('кассир')
  expect(sent('PUT', '/radars/1')).toHaveLength(2)
})

it('begins a new radar as the address asks, and runs it once it is created', async () => {
  special['POST /radars'] = () => ({ ok: true, id: 3 })
  const { router, press, query, page, sent } = await openPage(
    '/radars?query=%20бармен&mode=apply&schedule=0&tab=1',
  )
  expect(router.currentRoute.value.fullPath).toBe('/radars?tab=1')
  expect(query().element.value).toBe('бармен')
  expect(page.text()).toContain('Запуск будет стартовать только по кнопке')
  const runs = page
    .findAll<HTMLInputElement>('form input[type=checkbox]')
    .find(({ element }) => !element.role)
  await runs?.setValue(true)
  await press('Создать запуск')
  expect(sent('POST', '/radars')[0]?.body).toMatchObject({ selected_resume_url: 'https://hh.ru/resume/1' })
  await expect.poll(() => sent('POST', '/radars/3/run')).toHaveLength(1)
})

it('sends no run without knowing that none is going', async () => {
  const { press, card, sent } = await openPage()
  special['GET /apply/status'] = () => json({ detail: 'Сервис отдыхает' }, 500)
  await press('Запустить сейчас', card(0))
  expect(sent('POST', '/radars/1/run')).toHaveLength(0)
})

it('offers no eleventh radar, but lets the others be changed', async () => {
  radars = Array.from({ length: 10 }, (_, index) => ({
    ...DAILY,
    id: index,
    name: null,
    query: `q${index}`,
    is_active: 1,
  }))
  const { page, press, card } = await openPage('/radars?edit=4')
  expect(page.get<HTMLInputElement>('form input').element.value).toBe('q4')
  await press('Отмена')
  expect(page.find('form').exists()).toBe(false)
  expect(page.text()).toContain('Достигнут лимит — 10 запусков.')
  await press('Удалить', card(9))
  special['DELETE /radars/9'] = () => {
    radars.pop()
    return lost()
  }
  await press('Удалить')
  expect(page.findAll('article')).toHaveLength(9)
  expect(page.find('form').exists()).toBe(true)
})

it('says for each radar what keeps it from applying, and promises nothing to one without a schedule', async () => {
  const paused = { paused_at: '2026-12-31T10:00:00Z', pause_reason: 'session_expired' }
  const failed = { ...DAILY, is_active: 1, last_run_outcome: 'hh_limit' }
  radars = [
    ...radars.map((each) => ({ ...each, ...paused })),
    { ...failed, id: 3, name: null, query: 'a' },
    { ...failed, id: 4, name: null, query: 'b', schedule_enabled: 0 },
    { ...failed, id: 5, name: null, query: 'c', selected_resume_url: 'https://hh.ru/resume/gone' },
  ]
  const { card, press } = await openPage()
  expect(card(0).textContent).toMatch(/Пауза: вход.*Войти в/)
  // One way out is enough for all.
  expect(card(1).textContent).toMatch(/Пауза: вход(?!.*Войти в)/)
  expect(card(2).textContent).toContain('в следующий слот')
  expect(card(3).textContent).toMatch(/HH ограничил(?!.*следующий слот)/)
  await press('Выбрать резюме', card(4))
  expect(document.querySelector('form')?.textContent).toContain('Выбранное резюме больше недоступно')
})

it.each(['/settings', '/resumes'])('creates no radar while %s can’t be read', async (path) => {
  special[`GET ${path}`] = () => json({ detail: 'Сервис отдыхает' }, 500)
  const { press, query, sent, page } = await openPage('/radars?mode=apply')
  await query().setValue('бармен')
  await press('Создать запуск')
  expect(sent('POST', '/radars')).toHaveLength(0)
  expect(page.get('form [role=alert]').text()).toContain('Не удалось прочитать')
  special = {}
  await press('Создать запуск')
  expect(sent('POST', '/radars')[0]?.body).toMatchObject({
    filters: { salary_min: 90_000 },
    selected_resume_url: 'https://hh.ru/resume/1',
  })
})

it('creates nothing for an account that has become active elsewhere before its filters are shown', async () => {
  const { press, query, sent, page } = await openPage('/radars?mode=apply')
  await query().setValue('бармен')
  settings = { filters: { salary_min: 50_000 }, hh_session_id: 2, selected_resume_url: null }
  special['GET /resumes'] = () => ({ ok: true, items: [{ url: 'https://hh.ru/resume/2', title: 'Бармен' }] })
  await press('Создать запуск')
  expect(sent('POST', '/radars')).toHaveLength(0)
  expect(page.get('form [role=alert]').text()).toContain('Аккаунт HH сменился')
  expect(query().element.value).toBe('бармен')
  await press('Создать запуск')
  expect(sent('POST', '/radars')[0]?.body).toMatchObject({
    filters: { salary_min: 50_000 },
    selected_resume_url: 'https://hh.ru/resume/2',
  })
})

it.each(['a new radar', 'an open one'])(
  'keeps what was typed for %s over an expired session',
  async (which) => {
    const before = await openPage()
    if (which === 'an open one') await before.press('Изменить', before.card(1))
    await before.query().setValue('бармен')
    notifyServerStateEvent('session-reset')
    before.page.unmount()
    radars = radars.map((radar) => ({ ...radar, name: 'Вечер', filter_salary_min: 70_000 }))
    settings = { ...settings, filters: { salary_min: 70_000 } }
    const after = await openPage()
    expect(after.query().element.value).toBe('бармен')
    expect(after.page.get('form').attributes('aria-label')).toBe(
      which === 'an open one' ? 'Изменить запуск' : 'Новый запуск',
    )
    // All else has been changed meanwhile, and stays so.
    await after.press(which === 'an open one' ? 'Сохранить' : 'Создать запуск')
    const [saved] = which === 'an open one' ? after.sent('PUT', '/radars/2') : after.sent('POST', '/radars')
    expect(saved?.body).toMatchObject({
      query: 'бармен',
      name: which === 'an open one' ? 'Вечер' : null,
      filters: { salary_min: 70_000 },
    })
  },
)

it.each([
  ['no longer exists', [], false],
  ['belongs to an HH account that isn’t active now', [{ id: 2 }], true],
])('drops what was typed for a radar if it %s', async (_, elsewhere, stays) => {
  const before = await openPage()
  await before.press('Изменить', before.card(1))
  await before.query().setValue('бармен')
  notifyServerStateEvent('session-reset')
  before.page.unmount()
  const other = { hh_session_id: 2, is_valid: true, radars_total: 1, radars_paused: 0, radars: elsewhere }
  special['GET /radars'] = () => ({ radars: [radars[0]], other_accounts: [other] })
  await openPage()
  expect(keptDrafts.size > 0).toBe(stays)
})

it('asks nothing about a new radar without a query', async () => {
  const { press, card, query } = await openPage()
  await press('Ср')
  await press('Изменить', card(0))
  expect(query().element.value).toBe('бариста')
})
