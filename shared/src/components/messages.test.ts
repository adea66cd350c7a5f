/*
 * Checks the components that tell the user how things stand: empty lists and failures, skeletons,
 * toasts and the connection banner. Timers are fake, so time passes only when a test advances it,
 * and a tick then lets the DOM catch up. The availability module is mocked, with refs that the
 * banner's test supplies before it mounts the banner.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { nextTick, type Ref, ref } from 'vue'
import { useToast } from '@shared/composables/useToast'
import EmptyState from './EmptyState.vue'
import OfflineBanner from './OfflineBanner.vue'
import PageSkeleton from './PageSkeleton.vue'
import ToastHost from './ToastHost.vue'

/**
 * Hoisted because `vi.mock` runs before the imports, and its factory needs this object. The refs
 * are optional, as `ref` can't be used that early.
 */
const service = vi.hoisted(
  (): { recheck: ReturnType<typeof vi.fn>; unavailable?: Ref<boolean>; silent?: Ref<boolean> } => ({
    recheck: vi.fn(),
  }),
)
vi.mock('@shared/lib/serviceAvailability', () => ({
  // A getter, so that the ref is looked up on use: it is put into `service` after the mock was
  // defined.
  get serviceUnavailable() {
    return service.unavailable
  },
  get serviceSilent() {
    return service.silent
  },
  recheckServiceAfterReconnect: service.recheck,
}))

beforeEach(() => {
  vi.useFakeTimers()
})

it('shows a failure as one, whatever icon was meant for the empty list', () => {
  const icon = (props: object) =>
    mount(EmptyState, { props: { title: 'Пусто', ...props } })
      .get('svg')
      .html()
  expect(icon({ icon: 'search', variant: 'error' })).toBe(icon({ icon: 'warning' }))
  const failed = mount(EmptyState, { props: { title: 'Не вышло', variant: 'error', ctaLabel: '' } })
  expect(failed.attributes('role')).toBe('alert')
  expect(failed.find('button').exists()).toBe(false)
})

// Each sum is a fixed number of bars plus so many for each item: a list of 2 has 2 + 2 * 3 = 8.
it.each([
  ['list', 0, 2],
  ['list', 2, 2 + 2 * 3],
  ['dashboard', 0, 2 + 3 * 2 + 3],
  ['dashboard', 3, 2 + 3 * 2 + 2 * 3],
  ['form', 0, 2 + 1],
  ['form', 2, 2 + 2 * 2 + 1],
  ['table', 0, 1 + 3],
  ['table', 3, 1 + 4 * 3],
] as const)('draws the skeleton %s of %i with %i bars', (variant, count, bars) => {
  expect(mount(PageSkeleton, { props: { variant, count } }).findAll('i')).toHaveLength(bars)
})

it('keeps every toast while one is read, drops one on a press, and takes no touch for reading', async () => {
  mount(ToastHost)
  // Searched for in the whole document, not in the mounted wrapper.
  const shown = () => [...document.querySelectorAll<HTMLElement>('[aria-live] [role="status"]')]
  const stack = document.querySelector('[aria-live]')!
  const point = (type: string, pointerType: string) =>
    stack.dispatchEvent(new PointerEvent(type, { pointerType }))
  const { success, error } = useToast()
  success('Первый')
  error('Второй')

  // A mouse over the stack holds the countdown, so both toasts outlast a full minute.
  point('pointerenter', 'mouse')
  vi.advanceTimersByTime(60_000)
  await nextTick()
  expect(shown()).toHaveLength(2)
  shown()[0]!.click()
  await nextTick()
  expect(shown().map((toast) => toast.textContent)).toEqual(['Второй'])

  // Once the mouse has left, time counts again. A touch that enters mustn't stop it, so the last
  // toast is gone after 3.5 seconds.
  point('pointerleave', 'mouse')
  point('pointerenter', 'touch')
  vi.advanceTimersByTime(3500)
  await nextTick()
  expect(shown()).toHaveLength(0)
})

describe('OfflineBanner', () => {
  const network = async (online: boolean) => {
    // The property changes before the event, so a listener that reads it finds the new value.
    vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(online)
    window.dispatchEvent(new Event(online ? 'online' : 'offline'))
    await nextTick()
  }
  const said = () => document.querySelector('[aria-atomic]')!.textContent

  it('tells of the network first, then of the service, then for a moment that all is back', async () => {
    const unavailable = ref(false)
    const silent = ref(false)
    Object.assign(service, { unavailable, silent })
    await network(false)
    mount(OfflineBanner)
    expect(said()).toBe('Нет соединения с интернетом')

    // Without a network, the state of the service doesn't change the text.
    unavailable.value = true
    await nextTick()
    expect(said()).toBe('Нет соединения с интернетом')
    await network(true)
    expect(service.recheck).toHaveBeenCalledOnce()
    expect(said()).toMatch(/^Обновляем ядро/)
    silent.value = true
    await nextTick()
    expect(said()).toBe('Нет связи с сервером Zelvora.')

    vi.advanceTimersByTime(2000)
    silent.value = false
    unavailable.value = false
    await nextTick()
    expect(said()).toBe('Соединение восстановлено')
    // The message is still there after 2400 ms and gone after 2500.
    vi.advanceTimersByTime(2400)
    await nextTick()
    expect(said()).toBe('Соединение восстановлено')
    vi.advanceTimersByTime(100)
    await nextTick()
    expect(said()).toBe('')
  })
})
