/*
 * Runs the home page on a fake clock against a fake sidecar, and follows its boards, sign-ins,
 * browser download and numbers through slow, lost and late answers. The handlers read shared
 * variables when a request arrives, so a test changes what the engine says by changing a variable
 * or replacing a handler, then moves the clock on with settle. Several tests unmount the page and
 * open another, to check what is remembered between visits.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { initAuth } from '@/auth'
import type { HhAccount, SidecarHealth } from '@/lib/SidecarClient'
import { resetRunStore, useRunStore } from '@/stores/run'
import { useToastState } from '@shared/composables/useToast'
import { readApplyStatusSnapshot } from '@shared/lib/applyStatusStore'
import { notifyServerStateEvent } from '@shared/lib/serverStateBus'
import { dismissToasts } from '../../../test/ui/dismissToasts'
import { HUNG } from '../../../test/ui/fakeService'
import { fakeSidecar, refusal } from '../../../test/ui/fakeSidecar'
import HomePage from './HomePage.vue'

let sidecar: ReturnType<typeof fakeSidecar>
let health: SidecarHealth
let accounts: HhAccount[]

/**
 * Moves the fake clock and lets promises run between timers. The default of 50 ms is meant for
 * answers that come at once; polls and time limits need a longer time.
 */
const settle = (ms = 50) => vi.advanceTimersByTimeAsync(ms)
const toasts = () => useToastState().toasts.value.map(({ message }) => message)

beforeEach(async () => {
  vi.useFakeTimers()
  // The native timeout runs on the browser's own clock, which fake timers do not move. This one is
  // built on setTimeout, so settle can make a request time out.
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => {
    const timeout = new AbortController()
    setTimeout(() => timeout.abort(), ms)
    return timeout.signal
  })
  sidecar = fakeSidecar()
  // Made anew for each test, so a test may change a field in place as well as replace the object.
  health = { ok: true, running: false, hh_session: 'saved', chromium: 'installed' }
  accounts = [
    { id: 1, is_active: 1, label: 'Основной' },
    { id: 2, is_active: 0, label: 'Второй' },
  ]
  // Functions rather than values: each request sees the health and accounts of that moment, also
  // after a test has reassigned them.
  Object.assign(sidecar.on, {
    'GET /health': () => health,
    'GET /hh-accounts': () => ({ accounts }),
    'GET /api/dashboard': () => ({ today: { total: 41 }, stats: { total: 412, conversion: 9 } }),
    'GET /api/agent/session': () => ({ has_resume: true }),
  })
  await initAuth()
})
afterEach(() => {
  // The run state and the toasts live outside the page, so without this clean-up they would carry
  // over into the next test.
  notifyServerStateEvent('session-reset')
  resetRunStore()
  dismissToasts()
  // Comes last, so that a timer started by the clean-up still lands on the fake clock.
  vi.useRealTimers()
})

async function openPage() {
  const routes = ['/', '/run', '/funnel'].map((path) => ({ path, component: {} }))
  const router = createRouter({ history: createMemoryHistory(), routes })
  const page = mount(HomePage, { global: { plugins: [router] } })
  await settle()
  // Searched again on each call, so the row and button helpers see the page as it is after the
  // latest render.
  const rows = () => page.findAll('[role=listitem]')
  /** The sign-in button of a board: 0 is HH. */
  const button = (board = 0) => rows()[board]!.get('.sign-in')
  return { page, button, row: (board = 0) => rows()[board]!.text() }
}

describe('a load', () => {
  it('shows the boards at once while the service is silent, and gives its numbers up after 10 s', async () => {
    // Only the numbers hang. The boards come from the sidecar's other answers and must not wait
    // for them.
    sidecar.on['GET /api/dashboard'] = () => HUNG
    const { page, row } = await openPage()
    expect(row()).toContain('Основной')
    expect(page.text()).toContain('Запустить отклики')
    expect(page.find('.is-late').exists()).toBe(true)
    // Together with the 50 ms in openPage this makes 10.05 s, just past the limit.
    await settle(10_000)
    expect(page.find('.is-late').exists()).toBe(false)
  })

  it('says when the engine is out of reach, and fills in when it is back', async () => {
    // Stopped before the page opens, so the page has no earlier state to show and starts with the
    // loading text alone.
    sidecar.stop()
    const { page } = await openPage()
    expect(page.text()).toBe('Загрузка статуса…')
    await settle(9000)
    expect(page.get('[role=alert]').text()).toContain('Не удалось связаться с движком приложения.')
    expect(page.text()).toContain('Приложение недоступно')
    // Their boards may well be connected.
    expect(page.text()).not.toMatch(/Подключи|Не подключена/)
    expect(page.find('.is-late').exists()).toBe(false)
    // While the engine is out of reach, the page must not even ask for the numbers.
    expect(sidecar.sent('GET /api/dashboard')).toEqual([])
    sidecar.start()
    await settle()
    expect(page.find('[role=alert]').exists()).toBe(false)
    expect(page.text()).toContain('Приложение готово')
    expect(page.text()).toContain('412')
  })
})

it('says when the engine ends while the page is open, until it is back', async () => {
  const { page } = await openPage()
  sidecar.stop()
  // Here the page already had an answer, so it must notice the loss by itself. The test gives it
  // 20 s for that, and 5 s to recover.
  await settle(20_000)
  expect(page.get('[role=alert]').text()).toContain('Не удалось связаться с движком приложения.')
  expect(page.text()).toContain('Приложение недоступно')
  sidecar.start()
  await settle(5000)
  expect(page.find('[role=alert]').exists()).toBe(false)
  expect(page.text()).toContain('Приложение готово')
})

it('counts the applications of a run that ends while the page is open', async () => {
  const task = { task_id: 'a', kind: 'apply', platform: 'hh' } as const
  // Set before the page opens, so that the page first knows the run as running and the event below
  // ends it.
  sidecar.tasks = [{ ...task, state: 'running' }]
  const { page } = await openPage()
  // Changed before the event. The page has loaded 412 by now, so 432 can only appear if the end of
  // the run makes it load again.
  sidecar.on['GET /api/dashboard'] = () => ({ today: { total: 61 }, stats: { total: 432, conversion: 9 } })
  sidecar.emit({ type: 'task_update', task: { ...task, state: 'completed' } })
  await settle()
  expect(page.text()).toContain('432')
})

it('counts the applications of a run on the server that ends while the page is open', async () => {
  sidecar.on['GET /api/apply/status'] = () => ({ state: 'running' })
  const { page } = await openPage()
  // The first read records the run as running, the second as done. It is this change between two
  // reads that has to bring the new numbers, so both are needed.
  await readApplyStatusSnapshot()
  sidecar.on['GET /api/dashboard'] = () => ({ today: { total: 61 }, stats: { total: 432, conversion: 9 } })
  sidecar.on['GET /api/apply/status'] = () => ({ state: 'done' })
  await readApplyStatusSnapshot()
  await settle()
  expect(page.text()).toContain('432')
})

describe('a sign-in', () => {
  // No sign-in is running and none has left a result, which the page reports as an interrupted
  // one.
  const gone = { running: false }
  // Each row holds the end of the test's name, the answer to the start, the status after it, and
  // the toast. The last two rows differ only in the status: without a last result the sign-in was
  // lost, with a failed one it was given up.
  it.each<[string, () => object, object, string]>([
    [
      'is refused while the engine works',
      () => refusal(409),
      gone,
      'Движок занят: дождись завершения откликов или другого входа.',
    ],
    ['is refused without an account', () => refusal(401), gone, 'Сначала войди в аккаунт Zelvora.'],
    [
      'gets no answer',
      () => refusal(500),
      gone,
      'Не удалось запустить вход в Avito. Проверь подключение к движку.',
    ],
    ['is lost', () => ({}), gone, 'Вход в Avito прервался — попробуй ещё раз.'],
    [
      'is given up',
      () => ({}),
      { running: false, last: { ok: false } },
      'Вход в Avito не завершён — попробуй ещё раз.',
    ],
  ])('can be tried again when it %s', async (_, start, status, message) => {
    sidecar.on['POST /avito-login/start'] = start
    sidecar.on['GET /avito-login/status'] = () => status
    const { button } = await openPage()
    await button(2).trigger('click')
    await settle(3100)
    expect(toasts().at(-1)).toBe(message)
    expect(button(2).text()).toBe('Войти')
    // A missing attribute reads as undefined and a set boolean one as an empty string, so this
    // means that the other board is free again.
    expect(button(0).attributes('disabled')).toBeUndefined()
  })

  it('locks the other boards while its window is open, ten minutes at most', async () => {
    sidecar.on['GET /avito-login/status'] = () => ({ running: true })
    const { button } = await openPage()
    await button(2).trigger('click')
    // 599 s is just inside the ten minutes, and the 3 s further down lead past them, to about 602
    // s.
    await settle(599_000)
    expect([button(2).text(), button(0).attributes('disabled')]).toEqual(['Открываем…', ''])
    await settle(3000)
    expect(toasts().at(-1)).toBe('Вход в Avito прервался — попробуй ещё раз.')
  })

  // The start is accepted but the status never answers. The lock must not wait for the ten minutes
  // then: it is gone within 16 s.
  it('frees the boards when the engine hangs', async () => {
    sidecar.on['GET /avito-login/status'] = () => HUNG
    const { button } = await openPage()
    await button(2).trigger('click')
    await settle(16_000)
    expect([button(2).text(), button(0).attributes('disabled')]).toEqual(['Войти', undefined])
  })

  it('is followed again when the user comes back to the page', async () => {
    sidecar.on['GET /avito-login/status'] = () => ({ running: true })
    const { page, button } = await openPage()
    await button(2).trigger('click')
    await settle()
    // Leaving the page must not end the sign-in. The next page shows it as still open without
    // another click.
    page.unmount()
    const next = await openPage()
    expect(next.button(2).text()).toBe('Открываем…')
    sidecar.on['GET /avito-login/status'] = () => ({ running: false, last: { ok: true } })
    // Replaced along with the status, so that a load after the sign-in finds the saved session and
    // the row can show it.
    health = { ...health, avito_session: 'saved' }
    await settle(1500)
    expect(toasts().at(-1)).toBe('Вход в Avito выполнен.')
    expect(next.row(2)).toContain('Сессия активна')
  })

  it('ends an expired session, also for later visits, until another run ends that way', async () => {
    // Ends a run the way an expired HH session does. It is used twice, because a later expiry has
    // to count again after a sign-in has cleared the first.
    const expire = async () => {
      sidecar.emit({ type: 'run_finished', result: { stop_reason: 'auth_required' } })
      await settle()
    }
    const { page, row, button } = await openPage()
    await expire()
    expect(row()).toContain('сессия истекла')
    sidecar.on['GET /hh-login/status'] = () => ({ running: false, last: { ok: true } })
    await button().trigger('click')
    await settle()
    expect(toasts().at(-1)).toBe('Вход в hh.ru выполнен.')
    expect(row()).not.toContain('сессия истекла')
    page.unmount()

    // A new page must not bring back the expiry that the sign-in has cleared.
    const next = await openPage()
    expect(next.row()).not.toContain('сессия истекла')
    await expire()
    expect(next.row()).toContain('сессия истекла')
    // The sign-in ends after the user has left the page.
    sidecar.on['GET /hh-login/status'] = () => ({ running: true })
    await next.button().trigger('click')
    await settle()
    next.page.unmount()
    sidecar.on['GET /hh-login/status'] = () => ({ running: false, last: { ok: true } })
    // No page is mounted now. The toast shows that the sign-in is still followed, and the page
    // opened next must know that the session is valid again.
    await settle(1500)
    expect(toasts().at(-1)).toBe('Вход в hh.ru выполнен.')
    expect((await openPage()).row()).not.toContain('сессия истекла')
  })
})

it('counts anew when the next day begins in an open window', async () => {
  const { page } = await openPage()
  sidecar.on['GET /api/dashboard'] = () => ({ today: { total: 0 }, stats: { total: 439, conversion: 9 } })
  // Moves the date by 24 hours without firing the timers in between. The minute that follows gives
  // the page time to notice the new day.
  vi.setSystemTime(Date.now() + 24 * 3_600_000)
  await settle(60_000)
  expect(page.text()).toContain('439')
})

it('shows an expired session while a run goes on at another board', async () => {
  // The end lies later than any moment the test can have recorded, so nothing can count as newer
  // than this expiry.
  const ended = { state: 'needs_attention', error: 'auth_required', finished_at: '2999-01-01T00:00:00Z' }
  sidecar.tasks = [
    { task_id: 'a', kind: 'apply', platform: 'hh', ...ended },
    { task_id: 'b', kind: 'apply', platform: 'linkedin', state: 'running' },
  ]
  expect((await openPage()).row()).toContain('сессия истекла')
})

describe('an answer older than what the user did', () => {
  /** Starts a silent load whose request to `address` has no answer yet. Returns a function that answers it. */
  async function loadSlowly(address: string) {
    // Kept so that it can be put back once the slow request is under way; later requests to the
    // address are then answered at once.
    const reply = sidecar.on[address]!
    let answer!: (value: object) => void
    sidecar.on[address] = () => new Promise<object>((resolve) => (answer = resolve))
    // Losing and regaining the connection makes the page load again. The wait between the two lets
    // watchers see both changes; without it they would find the value unchanged.
    useRunStore().state.connectionLost = true
    await settle()
    useRunStore().state.connectionLost = false
    await settle()
    sidecar.on[address] = reply
    // The request has arrived by now, so its resolve function is set. If there were several, only
    // the last would be answered.
    return async (value: object) => {
      answer(value)
      await settle()
    }
  }

  it('does not undo a choice of account', async () => {
    const { page } = await openPage()
    // Keeps the old list, in which account 1 is active. The next change builds a new array, so
    // this one stays as it was.
    const before = { accounts }
    const answer = await loadSlowly('GET /hh-accounts')
    accounts = accounts.map((account) => ({ ...account, is_active: account.id === 2 ? 1 : 0 }))
    // The option's value is the position in the list, not the id: '1' is the second account, whose
    // id is 2.
    await page.get('select').setValue('1')
    await settle()
    // The old list arrives after the choice and still names account 1, so taking it over would set
    // the select back to '0'.
    await answer(before)
    expect(toasts().at(-1)).toBe('Выбран Второй')
    expect(page.get('select').element.value).toBe('1')
  })

  it('does not undo a sign-in', async () => {
    sidecar.on['GET /avito-login/status'] = () => ({ running: false, last: { ok: true } })
    const { row, button } = await openPage()
    // Still without the Avito session: the object is replaced below, not changed, so this stays
    // the answer from before the sign-in.
    const before = health
    const answer = await loadSlowly('GET /health')
    health = { ...health, avito_session: 'saved' }
    await button(2).trigger('click')
    await settle()
    await answer(before)
    expect(row(2)).toContain('Сессия активна')
  })
})

describe('a request whose answer is lost', () => {
  // Rejects as fetch does when the connection fails, so the page cannot tell whether the request
  // took effect.
  const lost = () => Promise.reject(new TypeError('Failed to fetch'))

  it('shows the account that was chosen', async () => {
    const { page } = await openPage()
    // The choice takes effect before the answer is lost. The page must find that out and report
    // success, with no error toast beside it.
    sidecar.on['PUT /hh-accounts/2/activate'] = () => {
      accounts = accounts.map((account) => ({ ...account, is_active: account.id === 2 ? 1 : 0 }))
      return lost()
    }
    await page.get('select').setValue('1')
    await settle()
    expect([toasts(), page.get('select').element.value]).toEqual([['Выбран Второй'], '1'])
  })

  it('follows the download that began', async () => {
    health.chromium = 'missing'
    const { page } = await openPage()
    sidecar.on['POST /browser/install'] = lost
    // The engine says that the download is running, so the lost answer must not be reported as a
    // failure.
    sidecar.on['GET /browser/status'] = () => ({ state: 'running', chromium: 'installing' })
    await page.get('button').trigger('click')
    await settle()
    expect(toasts()).toEqual(['Скачиваем Chromium (~170 МБ)…'])
  })

  it('follows the sign-in whose window opened', async () => {
    sidecar.on['POST /avito-login/start'] = lost
    // An open window shows that the start did arrive, so the page follows it as if the answer had
    // come.
    sidecar.on['GET /avito-login/status'] = () => ({ running: true })
    const { button } = await openPage()
    await button(2).trigger('click')
    await settle()
    expect(toasts()).toEqual(['Открываем окно входа в Avito…'])
  })
})

describe('the browser', () => {
  it('is followed while it downloads, whoever began that', async () => {
    health.chromium = 'installing'
    // Reassigned below; the handler returns whatever it holds when the page asks.
    let status: object = {
      state: 'running',
      progress: { percent: 42, total_mb: 169.6 },
      chromium: 'installing',
    }
    sidecar.on['GET /browser/status'] = () => status
    const { page } = await openPage()
    // The total of 169.6 MB is shown rounded, as 170.
    expect(page.text()).toContain('42% из 170 МБ')
    expect(page.get('button').text()).toContain('Устанавливаем…')
    status = { state: 'done', chromium: 'installed' }
    await settle(800)
    expect(toasts()).toEqual(['Chromium установлен — можно запускать отклики.'])
    // The health answer still says that Chromium is being installed, so the page has to take the
    // end of the download from the browser's own status.
    expect(page.text()).toContain('Приложение готово')
    expect(page.text()).toContain('Запустить отклики')
    // Counted once the download is done. Five seconds later the number must be the same, which
    // shows that the polling has stopped.
    const asked = sidecar.sent('GET /browser/status').length
    await settle(5000)
    expect(sidecar.sent('GET /browser/status')).toHaveLength(asked)
  })

  it('is offered again when its download broke off', async () => {
    health.chromium = 'missing'
    sidecar.on['GET /browser/status'] = () => ({ state: 'error', chromium: 'missing' })
    const { page } = await openPage()
    await page.get('button').trigger('click')
    await settle()
    // Only the last toast counts here, since the press may have brought an earlier one.
    expect(toasts().at(-1)).toBe('Установка браузера не удалась. Проверь интернет и попробуй ещё раз.')
    expect(page.get('button').text()).toBe('Установить браузер')
    expect(page.text()).toContain('Скачать Chromium (~170 МБ)')
  })
})
