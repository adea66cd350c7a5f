/*
 * Runs the panel together with the real `useQuickLaunch` and the real page state against a fake
 * server. Reads get the run status or the three saved queries, and other requests get whatever
 * `answer` returns at that moment. The tests act through the panel or directly on `quick`, then
 * look at the list, at `page` and at the calls of `start.follow`.
 */
import { flushPromises, mount, RouterLinkStub } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, reactive } from 'vue'
import { notifyServerStateEvent } from '@shared/lib/serverStateBus'
import { fakeService, json, type RecordedCall } from '../../../../test/ui/fakeService'
import { createLaunchState, type LaunchState } from './launchState'
import QuickLaunchPanel from './QuickLaunchPanel.vue'
import { useQuickLaunch } from './useQuickLaunch'

vi.mock('vue-router', () => ({ RouterLink: RouterLinkStub, useRouter: () => ({ push: vi.fn() }) }))

const QUERIES = [1, 2, 3].map((id) => ({
  id,
  name: `Запрос ${id}`,
  search_query: `query ${id}`,
  target_vacancies: 21,
  filter_area_codes: '',
}))

let calls: RecordedCall[]
/**
 * Has to be set before a test starts or deletes a query, since `beforeEach` doesn't reset it.
 */
let answer: () => Response | object | Promise<object>
let page: LaunchState
/** Whether a run is going on the server. */
let going: boolean
const start = {
  follow: vi.fn(),
  applyHhLimitResponse: vi.fn(() => false),
}
// Fake timers let the test of the long press wait without real time passing.
beforeEach(() => {
  vi.useFakeTimers()
  going = false
  calls = fakeService(({ method, path }) => {
    if (path === '/api/apply/status') return { state: going ? 'running' : 'done' }
    return method === 'GET' ? { items: QUERIES } : answer()
  })
  // `createLaunchState` registers a watcher and `onScopeDispose`, which need an active scope
  // outside a component. `run` may return undefined by its type, hence the assertion.
  page = effectScope().run(createLaunchState)!
})
afterEach(() => {
  vi.useRealTimers()
})

async function open() {
  const settings = {
    controller: { state: { coverLetterMode: 'ai' } },
    model: { saving: false, error: '' },
    aiFilter: { saving: false },
  }
  const account = reactive({ paused: false })
  const panel = mount({
    components: { QuickLaunchPanel },
    // Called in `setup`, so the composable belongs to a mounted component. The cast lets the test
    // pass only parts of the account, the settings and the start.
    setup: () => ({ quick: useQuickLaunch({ page, account, settings, start } as never) }),
    template: '<QuickLaunchPanel :quick="quick" />',
  })
  // Raised after the mount, as a reload of the page does. The flush lets pending answers arrive
  // before a test looks at the panel.
  page.generation++
  await flushPromises()
  return {
    panel,
    account,
    names: () => panel.findAll('.start .name').map((name) => name.text()),
    first: () => panel.get('.start'),
    button: (text: string) =>
      [...document.querySelectorAll('button')].find((each) => each.textContent?.trim() === text),
  }
}

it('starts a saved query after one question; a long press opens its actions instead', async () => {
  const { panel, first } = await open()
  // Sends the click after a long press too, as a browser does, so the test proves that this click
  // starts nothing. 600 ms count as long, 400 ms don't.
  const press = async (ms: number) => {
    await first().trigger('pointerdown', { button: 0 })
    await vi.advanceTimersByTimeAsync(ms)
    await first().trigger('pointerup')
    await first().trigger('click', { detail: 1 })
  }
  await press(600)
  // The panel isn't attached to the document, so its markup is added to the text of the body,
  // where dialogs and menus are looked for.
  const layers = () => document.body.textContent + panel.html()
  expect(layers()).toMatch('Редактировать')
  expect(layers()).not.toMatch('Запустить автоотклик?')
  await press(400)
  // The numbers come from `QUERIES[0]`: the target 21 needs the singular form «отклика», and the
  // empty area codes are described as the default, Russia.
  expect(layers()).toMatch(
    '«Запрос 1» — до 21 отклика по запросу «query 1». География: Россия (по умолчанию).',
  )
})

it.each<[string, () => Response | object | Promise<object>, string]>([
  ['already_active', () => ({ ok: false, error: 'already_active' }), 'Автоотклик уже запущен или в очереди'],
  ['a refusal in words', () => ({ ok: false, error: 'busy', message: 'Позже' }), 'Позже'],
  ['a failure', () => json({ detail: 'Нет мест' }, 500), 'Нет мест'],
])('says why a start was refused: %s', async (_what, refusal, words) => {
  answer = refusal
  const { panel } = await open()
  const { quick } = panel.vm as unknown as { quick: ReturnType<typeof useQuickLaunch> }
  quick.ask(QUERIES[0]!)
  await quick.confirm()
  expect(page.error).toMatch(words)
  // A refused start must also release `starting`, which the whole page shares.
  expect([start.follow.mock.calls.length, page.starting]).toEqual([0, false])
})

it('follows a run whose start was answered, or lost on the way back', async () => {
  const { panel } = await open()
  const { quick } = panel.vm as unknown as { quick: ReturnType<typeof useQuickLaunch> }
  going = true
  answer = () => ({ ok: true })
  quick.ask(QUERIES[0]!)
  await quick.confirm()
  // `fetch` rejects with a TypeError when the connection fails. Since `going` is true, the status
  // still says that a run is going, so it is followed and no error is displayed.
  answer = () => Promise.reject(new TypeError('Failed to fetch'))
  quick.ask(QUERIES[1]!)
  await quick.confirm()
  expect(start.follow.mock.calls).toEqual([['query 1'], ['query 2']])
  expect(page.error).toBe('')
})

it('puts back only the query that could not be deleted, and never into the list of another account', async () => {
  const { panel, names } = await open()
  const { quick } = panel.vm as unknown as { quick: ReturnType<typeof useQuickLaunch> }
  // Looks at the latest recorded call, so of the two parallel removals only that of query 2 fails,
  // with 409.
  answer = () => (calls.at(-1)?.path.endsWith('/2') ? json({}, 409) : { ok: true })
  await Promise.all([quick.remove(QUERIES[0]!), quick.remove(QUERIES[1]!)])
  await flushPromises()
  expect(names()).toEqual(['Запрос 2', 'Запрос 3'])
  expect(page.error).toBe('Не удалось удалить')

  // Not awaited yet: the page is reloaded while the removal is under way. Its 409 then belongs to
  // the former generation and must neither display an error nor add a fourth entry to the new
  // list.
  const removal = quick.remove(QUERIES[1]!)
  page.error = ''
  page.generation++
  notifyServerStateEvent('hh-session-switched')
  await removal
  await flushPromises()
  expect([names().length, page.error]).toEqual([3, ''])
})
