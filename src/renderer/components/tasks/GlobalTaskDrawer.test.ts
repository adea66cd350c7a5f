/*
 * Mounts the drawer next to a router view and checks what it lists and where its buttons lead,
 * with a fake sidecar in place of the engine. Tasks put into the fake reach the drawer through the
 * run store, which is initialised before mounting; later changes arrive as emitted events. The
 * start page holds back each navigation until `answer` is called, so a test that leaves it must
 * let the guard run first and then answer.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import { createMemoryHistory, createRouter, onBeforeRouteLeave, RouterView } from 'vue-router'
import { initAuth } from '@/auth'
import type { RawTask } from '@/lib/SidecarClient'
import { resetRunStore, useRunStore } from '@/stores/run'
import ConfirmModal from '@shared/components/ConfirmModal.vue'
import { useToastState } from '@shared/composables/useToast'
import { fakeSidecar, refusal } from '../../../../test/ui/fakeSidecar'
import GlobalTaskDrawer from './GlobalTaskDrawer.vue'
import TaskCenter from './TaskCenter.vue'

const store = useRunStore()
let sidecar: ReturnType<typeof fakeSidecar>
/** Answers the page's question about unsaved work. */
let answer: (leave: boolean) => void

/**
 * A higher `n` is a later time within the same hour, which is what the expected orders rest on.
 */
const minute = (n: number) => new Date(Date.UTC(2026, 0, 1, 10, n)).toISOString()
/**
 * The id is also the search query, which the drawer shows as the heading, so tests can recognise
 * tasks by id.
 */
const task = (id: string, fields: Partial<RawTask> = {}): RawTask => ({
  task_id: id,
  kind: 'apply',
  platform: 'hh',
  state: 'running',
  created_at: minute(0),
  updated_at: minute(1),
  payload: { params: { query: id } },
  ...fields,
})

/** A page with unsaved work. */
const Draft = defineComponent(() => {
  const asking = ref(false)
  // Each attempt to leave replaces `answer`, so it must be called after the guard has run. The
  // question disappears as soon as it is answered, whichever way.
  onBeforeRouteLeave(() => {
    asking.value = true
    return new Promise<boolean>((resolve) => (answer = resolve)).finally(() => (asking.value = false))
  })
  return () => (asking.value ? h(ConfirmModal, { title: 'Уйти?', onConfirm: () => answer(true) }) : h('p'))
})

async function open(...tasks: RawTask[]) {
  return openAt(undefined, ...tasks)
}

/** A page of a narrow window, where the tasks start collapsed. */
const FoldedTasks = { render: () => h(TaskCenter, { kind: 'apply', folds: true }) }

async function openAt(taskId: string | undefined, ...tasks: RawTask[]) {
  // The tasks must be in the fake before `store.init()` loads them. `/:page` takes the other paths
  // the tests visit, such as `/networking`.
  sidecar.tasks = tasks
  await store.init()
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/', component: Draft },
      { path: '/run', component: FoldedTasks },
      { path: '/:page', component: { render: () => null } },
    ],
  })
  await router.push('/')
  const close = vi.fn()
  const App = () => [h(RouterView), h(GlobalTaskDrawer, { taskId, onClose: close })]
  // Attached to the document because the helpers below search there and because focus doesn't work
  // in a detached tree.
  mount(App, { attachTo: document.body, global: { plugins: [router] } })
  await flushPromises()
  return { router, close }
}

/**
 * `$=` matches `alertdialog` as well as `dialog`. Despite the `!`, the result is null when no such
 * dialog is open, and one test relies on that.
 */
const dialog = (name: string) =>
  document.querySelector<HTMLElement>(`[role$="dialog"][aria-label="${name}"]`)!
const text = (selector: string) =>
  [...dialog('Все задачи').querySelectorAll(selector)].map((element) =>
    element.textContent.replace(/\s+/g, ' ').trim(),
  )
/**
 * Takes the first button in the document with exactly this text, inside or outside the drawer.
 */
const button = (name: string) =>
  [...document.querySelectorAll('button')].find((each) => each.textContent.trim() === name)!
/**
 * Sent from the focused element and bubbling, as a real key press would be, so the layer that has
 * the focus gets it.
 */
const escape = () =>
  document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))

beforeEach(async () => {
  sidecar = fakeSidecar()
  await initAuth()
})
afterEach(resetRunStore)

it('lists every task once: at work, in the order of the queue, waiting for the user, and the last results', async () => {
  const ended = { state: 'completed', attention: null }
  // `early` comes after `late` here and has its time only in `timestamps`, yet minute 4 must sort
  // before minute 5. Of the ten finished tasks, numbers 9 to 2 remain. `captcha` is listed as
  // running but still counts as asking, which with `stopped` makes two.
  await open(
    ...Array.from({ length: 10 }, (_, n) => task(`done ${n}`, { ...ended, finished_at: minute(n) })),
    task('late', { state: 'queued', created_at: minute(5) }),
    task('early', { state: 'pending', created_at: null, timestamps: { created_at: minute(4) } }),
    task('stopped', { platform: 'avito', state: 'needs_attention', finished_at: minute(3) }),
    task('captcha', { platform: 'linkedin', attention: { type: 'captcha' } }),
  )
  expect(text('h4')).toEqual([
    'Выполняются 1',
    'captcha',
    'В очереди 2',
    'early',
    'late',
    'Требует действия 1',
    'stopped',
    'Недавние 8',
    ...[9, 8, 7, 6, 5, 4, 3, 2].map((n) => `done ${n}`),
  ])
  expect(text('.more')).toEqual(['Показаны последние 8 из 10 запусков.'])
  expect(text('.asking')).toEqual(['2 задачи требуют действия'])
  // The texts of neighbouring elements run together: `hh`, `hh.ru` and `2 ждут`.
  expect(text('.lane')).toEqual(['hhhh.ru2 ждут', 'inLinkedIn1 идёт', 'avAvitoсвободна'])
})

it('scrolls to the task whose notification was clicked, not to another one that needs the user', async () => {
  const scrolled = vi.spyOn(Element.prototype, 'scrollIntoView')
  const ended = { state: 'completed', finished_at: minute(2) }
  await openAt('ended', task('asking', { attention: 'Реши капчу' }), task('ended', ended))
  // Comparing the whole array also proves that there was just one scroll.
  expect(scrolled.mock.contexts.map((place) => (place as Element).textContent)).toEqual([
    expect.stringContaining('ended'),
  ])
})

it('shows a run that has no task like the others, and stops it', async () => {
  await open()
  // No task exists here, so the entry comes from the events alone, and stopping it goes to
  // `/run/cancel` instead of a task's own address.
  sidecar.emit({ type: 'progress', state: 'running', progress: 40 }, { type: 'captcha' })
  await vi.waitFor(() => expect(text('.asking')).toEqual(['1 задача требует действия']))
  expect(text('.issue')).toEqual(['Реши капчу в окне браузера.'])
  button('Остановить').click()
  await flushPromises()
  expect(sidecar.sent('POST /run/cancel')).toHaveLength(1)
  sidecar.emit({ type: 'run_finished', result: {} })
  await vi.waitFor(() => expect(text('h4')).toEqual([]))
})

it('stays until the page has let the user go, under the page’s own question', async () => {
  const { router, close } = await open(task('a', { kind: 'networking' }))
  button('Открыть').click()
  await flushPromises()
  // The child of `body` that holds the dialog, since `inert` is set there and covers everything
  // inside.
  const layer = (name: string) => dialog(name).closest('body > *')!
  expect([layer('Уйти?').hasAttribute('inert'), layer('Все задачи').hasAttribute('inert')]).toEqual([
    false,
    true,
  ])
  expect(close).not.toHaveBeenCalled()

  button('Подтвердить').click()
  await flushPromises()
  expect(router.currentRoute.value.path).toBe('/networking')
  expect(close).toHaveBeenCalledOnce()
})

it('leads to the task itself where its page has collapsed the list, also from that page', async () => {
  const { router } = await open(task('a'))
  // Looked up anew each time, as the button exists only once `/run` is shown.
  const fold = () => document.querySelector<HTMLElement>('.fold')!
  const isUnfolded = () => fold()?.getAttribute('aria-expanded')
  button('Открыть').click()
  await flushPromises()
  answer(true)
  await vi.waitFor(() => expect(isUnfolded()).toBe('true'))
  fold().click()
  await flushPromises()
  expect(isUnfolded()).toBe('false')
  // The route is already `/run`, so opening the task must unfold the list without a change of
  // page.
  button('Открыть').click()
  await vi.waitFor(() => expect(isUnfolded()).toBe('true'))

  // Only for a task that was opened.
  await router.push('/vacancies')
  await router.push('/run')
  expect(isUnfolded()).toBe('false')
})

it('leaves the choice of a new resume on Escape, and only then itself', async () => {
  const { close } = await open(
    task('a', { platform: 'linkedin', state: 'failed', error: 'resume_needed', finished_at: minute(2) }),
  )
  button('Выбрать новое резюме').click()
  await flushPromises()
  escape()
  await flushPromises()
  // The first Escape closes just the inner dialog; the drawer asks to be closed on the second.
  expect([dialog('Восстановить с новым резюме'), close.mock.calls.length]).toEqual([null, 0])
  escape()
  expect(close).toHaveBeenCalledOnce()
})

it('says when a task could not be stopped, and lets the user try again', async () => {
  await open(task('a'))
  sidecar.on['POST /tasks/a/cancel'] = () => refusal(500)
  button('Остановить').click()
  await flushPromises()
  expect(useToastState().toasts.value.at(-1)?.message).toBe('Не удалось остановить задачу.')
  expect(button('Остановить').getAttribute('aria-disabled')).toBeNull()
})

it('shows no task as running once the engine has been away for some seconds', async () => {
  await open(task('a'))
  // From here on, time moves only when advanced. The drawer still shows the task as running 2
  // seconds after the stop and reports the lost connection by second 6, so a short interruption
  // doesn't show.
  vi.useFakeTimers()
  sidecar.stop()
  await vi.advanceTimersByTimeAsync(2000)
  expect(text('.state')).toEqual(['Выполняется 0%'])
  await vi.advanceTimersByTimeAsync(4000)
  expect(text('.state')).toEqual(['Нет связи'])
  sidecar.start()
  await vi.advanceTimersByTimeAsync(1000)
  expect(text('.state')).toEqual(['Выполняется 0%'])
  vi.useRealTimers()
})

it('leads to the sign-in that a stopped task asks for', async () => {
  const { router } = await open(
    task('a', { platform: 'avito', state: 'failed', error: 'auth_required', finished_at: minute(2) }),
  )
  // Awaiting this push would block, since it settles only after `answer`. Leaving `/` first
  // matters because the sign-in is on that very page, and starting there would prove nothing.
  void router.push('/vacancies')
  await flushPromises()
  answer(true)
  await vi.waitFor(() => expect(router.currentRoute.value.path).toBe('/vacancies'))
  button('Открыть').click()
  await vi.waitFor(() => expect(router.currentRoute.value.path).toBe('/'))
})

it('leads to a run without a task', async () => {
  const { router, close } = await open()
  // The message of a progress event is enough to mark the run as asking, without a `captcha`
  // event.
  sidecar.emit({ type: 'progress', message: 'Реши капчу' })
  await flushPromises()
  expect(dialog('Все задачи').textContent).toContain('1 задача требует действия')
  expect(dialog('Все задачи').textContent).not.toContain('Задач пока нет')
  button('Открыть').click()
  await flushPromises()
  answer(true)
  await vi.waitFor(() => expect(close).toHaveBeenCalled())
  expect(router.currentRoute.value.path).toBe('/run')
})
