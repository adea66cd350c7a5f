/*
 * Plays through the sign-in page with a fake sidecar and a fake desktop bridge, on a fake clock.
 * One group covers sign-in with a device code, where the host reports the outcome through
 * `tellPage`; the other covers the `legacy` mode, where the page opens a browser and waits for an
 * event on the sidecar's stream. Each test opens the page at `/login`, presses its buttons by
 * position and then checks the route, the last toast and the tokens. The bridge and the handlers
 * are rebuilt before each test, so a test may overwrite them freely.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { getAuthHeader, initAuth } from '@/auth'
import { resetRunStore, useRunStore } from '@/stores/run'
import { useToastState } from '@shared/composables/useToast'
import { installInterfaceTranslations, loadEnglishInterface, setInterfaceLanguage } from '@shared/i18n'
import { notifyServerStateEvent } from '@shared/lib/serverStateBus'
import { dismissToasts } from '../../../test/ui/dismissToasts'
import { HUNG } from '../../../test/ui/fakeService'
import { fakeSidecar, jwtOf, refusal } from '../../../test/ui/fakeSidecar'
import type { DeviceLoginEvent } from '../../bridge/channels'
import LoginPage from './LoginPage.vue'

/**
 * `NEW` and the plain `jwtOf('42')` used further down are two different tokens of the same user,
 * while `OLD` belongs to someone else. The test about kept letters depends on that difference.
 */
const NEW = jwtOf('42', 'new')
const OLD = jwtOf('7')

let sidecar: ReturnType<typeof fakeSidecar>
/**
 * Filled when the page subscribes to the bridge, so it can be called only after `openPage`.
 */
let tellPage: (outcome: DeviceLoginEvent) => void
const openExternal = vi.fn<(url: string) => Promise<void>>()

const settle = (ms = 50) => vi.advanceTimersByTimeAsync(ms)
const toast = () => useToastState().toasts.value.at(-1)?.message

beforeEach(async () => {
  vi.useFakeTimers()
  sidecar = fakeSidecar(null)
  // The mock is shared by the module, and one test makes it reject, so its behaviour has to be
  // restored each time.
  openExternal.mockReset().mockResolvedValue()
  Object.assign(sidecar.bridge, {
    openExternal,
    takeDeviceLoginEvent: () => Promise.resolve(null),
    onDeviceLoginEvent: (listener: typeof tellPage) => {
      tellPage = listener
      return () => {}
    },
    startDeviceLogin: () => Promise.resolve({ mode: 'device', userCode: 'KT74QX', verificationUrl: 'u' }),
    // Never settles, so a page that waited for the host before giving up would stay stuck and fail
    // the test on cancelling.
    cancelDeviceLogin: () => HUNG,
  })
  sidecar.on['POST /api/auth/exchange-code'] = () => ({ token: NEW })
  await initAuth()
})
afterEach(() => {
  notifyServerStateEvent('session-reset')
  resetRunStore()
  dismissToasts()
  vi.useRealTimers()
})

async function openPage() {
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/login', component: LoginPage },
      { path: '/', component: {} },
    ],
  })
  await router.push('/login')
  const page = mount(LoginPage, { global: { plugins: [router] } })
  await settle()
  // Index 0 is the main button; during an attempt index 1 is the one that cancels. A button that
  // does not exist is skipped silently, so a wrong index shows only in the expectations that
  // follow.
  const press = async (index = 0) => {
    await page.findAll('button')[index]?.trigger('click')
    await settle()
  }
  return { page, press, path: () => router.currentRoute.value.path }
}

describe('with a code', () => {
  it.each<[string, DeviceLoginEvent, string]>([
    ['expires', { phase: 'expired' }, 'Время ожидания входа истекло — начни вход заново.'],
    ['fails', { phase: 'error', message: 'Сервер вернул пустой токен.' }, 'Сервер вернул пустой токен.'],
    ['left no token', { phase: 'success' }, 'Не удалось завершить вход. Попробуй ещё раз.'],
  ])('starts again when the sign-in %s', async (_, outcome, message) => {
    const { page, press, path } = await openPage()
    await press()
    // 541 seconds of a ten-minute limit leave 59, hence the 0:59 below. The page is still waiting
    // at that point, so the end comes from the host's event and not from its own countdown.
    await settle(541_000)
    expect(page.text()).toContain('KT74QX')
    expect(page.text()).toContain('Ждём подтверждения · 0:59')
    tellPage(outcome)
    await settle()
    expect([toast(), path()]).toEqual([message, '/login'])
    expect(page.get('button').text()).toBe('Войти через Яндекс')
  })

  it('is given up at once, whatever the host does', async () => {
    const { page, press } = await openPage()
    await press()
    await press(1)
    expect(page.get('button').text()).toBe('Войти через Яндекс')
  })

  it('leads home in the user’s language after five seconds, whatever the sidecar does', async () => {
    // Loaded before, since it can take longer on a busy machine than a test waits.
    installInterfaceTranslations(await loadEnglishInterface())
    sidecar.on['GET /api/settings'] = () => ({ filters: {}, interface_language: 'en' })
    // Keeps the connection from being completed. After the token has arrived the page may wait for
    // it only so long, and the five seconds below are that limit.
    sidecar.on['GET /health'] = () => HUNG
    const { page, press, path } = await openPage()
    await press()
    // The event carries no token. It must already be with the host when the event arrives, because
    // the page fetches it from there; without it the sign-in counts as failed.
    sidecar.hostToken = NEW
    tellPage({ phase: 'success' })
    await vi.waitFor(() => expect(page.text()).toContain('Signing in…'))
    expect(path()).toBe('/login')
    await settle(5000)
    expect(path()).toBe('/')
    // The language is global, and the tests after this one look for Russian texts.
    setInterfaceLanguage('ru')
  })

  it.each([
    ['keeps the letters of a user whose session had expired', jwtOf('42'), 1],
    ['drops those of another user', OLD, 0],
  ])('%s', async (_, expired, kept) => {
    sidecar.hostToken = expired
    await initAuth()
    // Taken before the new sign-in and read after it, so the map itself has to be emptied for
    // another user. Putting a new map in its place would leave the size here at 1.
    const { letterDrafts } = useRunStore()
    letterDrafts.set('linkedin', { mode: 'fixed', text: 'Dear' })
    const { press, path } = await openPage()
    await press()
    sidecar.hostToken = sidecar.jwt = NEW
    tellPage({ phase: 'success' })
    await settle(5000)
    expect([path(), letterDrafts.size]).toEqual(['/', kept])
  })

  it('leads home, also when a page that just opened hears of it twice', async () => {
    sidecar.jwt = NEW
    // The delay of 5 ms keeps the handling of the first report open while the second comes in: one
    // is waiting when the page asks, the other is delivered during the subscription. The absent
    // toast shows that neither attempt ended as a failure.
    sidecar.bridge.getToken = () => new Promise((resolve) => setTimeout(resolve, 5, NEW))
    sidecar.bridge.takeDeviceLoginEvent = () => Promise.resolve({ phase: 'success' })
    sidecar.bridge.onDeviceLoginEvent = (listener) => {
      listener({ phase: 'success' })
      return () => {}
    }
    const { path } = await openPage()
    expect([path(), getAuthHeader(), toast()]).toEqual(['/', `Bearer ${NEW}`, undefined])
  })
})

describe('through the sidecar', () => {
  beforeEach(() => {
    sidecar.bridge.startDeviceLogin = () => Promise.resolve({ mode: 'legacy' })
  })
  // Passing an error makes this the callback of a declined sign-in; without one it is a success
  // whose code is exchanged for a token.
  const callBack = async (error?: string) => {
    sidecar.emit({ type: 'oauth_callback', code: 'once', error })
    await settle()
  }

  it('waits for the browser’s callback among other events, and leads home', async () => {
    const { page, press, path } = await openPage()
    await press()
    expect(openExternal).toHaveBeenCalledWith(expect.stringMatching(/\/yandex\/login\?desktop_port=4801$/))
    sidecar.emit({ type: 'auth_required' })
    await settle()
    expect(page.get('button').text()).toBe('Ждём подтверждения в браузере…')
    await callBack()
    expect(sidecar.sent('POST /api/auth/exchange-code')).toEqual([{ code: 'once' }])
    expect([path(), sidecar.jwt, sidecar.hostToken]).toEqual(['/', NEW, NEW])
  })

  it('can be cancelled, and begun again', async () => {
    const { page, press, path } = await openPage()
    await press()
    await press(1)
    // The empty list of streams matters as much as the button: a stream left open could still
    // deliver the callback of the attempt that was given up.
    expect([page.findAll('button').length, toast(), sidecar.streams]).toEqual([1, undefined, []])
    await press()
    await callBack()
    expect(path()).toBe('/')
  })

  it.each<[string, () => void, string | undefined, string]>([
    ['the user declines', () => {}, 'access_denied', 'Не удалось войти через Яндекс. Попробуй ещё раз.'],
    [
      'the sidecar has tasks',
      () => (sidecar.on['POST /auth/token'] = () => refusal(409, 'tasks_unfinished')),
      undefined,
      'Сначала заверши или отмени задачи.',
    ],
    [
      'the host refuses the token',
      () => (sidecar.bridge.setToken = () => Promise.reject(new Error('no'))),
      undefined,
      'Не удалось завершить вход. Попробуй ещё раз.',
    ],
  ])('leaves everything as it was when %s', async (_, prepare, error, message) => {
    // Sidecar and host begin with the same earlier token and must both end with it. When just one
    // of them refuses the new token, the other must not be left holding it, or the two would act
    // for different users.
    sidecar.hostToken = sidecar.jwt = OLD
    prepare()
    const { page, press, path } = await openPage()
    await press()
    await callBack(error)
    expect([toast(), path(), sidecar.jwt, sidecar.hostToken]).toEqual([message, '/login', OLD, OLD])
    expect(page.get('button').text()).toBe('Войти через Яндекс')
  })

  it.each<[string, () => void, number, string]>([
    [
      'the sidecar’s events don’t come',
      () => (sidecar.on['GET /events'] = () => HUNG),
      5000,
      'Не удалось открыть окно входа. Проверь подключение и попробуй снова.',
    ],
    [
      'no browser opens',
      () => openExternal.mockRejectedValue(new Error('no')),
      0,
      'Не удалось открыть окно входа. Проверь подключение и попробуй снова.',
    ],
    ['nobody comes back', () => {}, 300_000, 'Время ожидания входа истекло — попробуй ещё раз.'],
  ])('gives up when %s, and hears nothing more', async (_, prepare, patience, message) => {
    prepare()
    const { press } = await openPage()
    await press()
    // The third column is how long the page may take to give up. It is 0 where the browser does
    // not open, since that rejection is already handled within the settle of the press; five
    // minutes is the limit for a callback that does not come.
    await settle(patience)
    expect([toast(), sidecar.streams]).toEqual([message, []])
  })
})
