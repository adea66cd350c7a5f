/*
 * Mounts the cover letter page on a memory router against a fake server, and checks what becomes
 * of typed text when a slow save, a navigation, an expired session, a failed answer or a change of
 * account gets in the way. `settings` and `save` stand for the server: `answer` reads them at each
 * request, so a test can change them between two steps of the page. `openPage` installs the
 * service before it mounts and returns helpers that work on the rendered document. The checks
 * compare the text area, the bodies of the PUT requests and `settings`.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { createApi } from '@shared/api'
import { resetServerQueries } from '@shared/lib/serverQuery'
import { notifyServerStateEvent } from '@shared/lib/serverStateBus'
import { fakeService, json, type RecordedCall } from '../../../test/ui/fakeService'
import CoverLetter from './CoverLetter.vue'

/** What the server has. */
let settings: Record<string, unknown>
/** Takes the place of saving. */
let save: ((body: object) => Response | object | Promise<Response | object>) | undefined

beforeEach(() => {
  settings = { cover_letter_prompt: 'Коротко', cover_letter_language: null, hh_session_id: 1, filters: {} }
  save = undefined
  resetServerQueries()
  createApi(() => 'Bearer token')
})
afterEach(() => createApi(() => ''))

function answer({ method, body }: RecordedCall) {
  // A copy, so that a later Object.assign to `settings` does not reach into an answer already
  // given.
  if (method === 'GET') return { ...settings }
  // A replacement leaves `settings` alone unless it writes them itself. That is the difference
  // between a refusal and a lost answer.
  if (save) return save(body as object)
  Object.assign(settings, body)
  return { ok: true }
}

async function openPage() {
  const calls = fakeService(answer)
  const router = createRouter({
    history: createMemoryHistory(),
    routes: ['/', '/next'].map((path) => ({ path, component: {} })),
  })
  await router.push('/')
  const page = mount(CoverLetter, { attachTo: document.body, global: { plugins: [router] } })
  await flushPromises()
  return {
    router,
    page,
    area: page.get('textarea'),
    sent: () => calls.filter(({ method }) => method === 'PUT').map(({ body }) => body),
    async press(name: string) {
      // The search covers the whole document and skips disabled buttons, so a blocked action fails
      // here with the page's text instead of being clicked without effect.
      const found = [...document.querySelectorAll('button')].filter(
        (button) => button.textContent.trim() === name && !button.disabled,
      )
      if (!found.length) throw new Error(`no button "${name}" in: ${document.body.textContent}`)
      found.at(-1)?.click()
      await flushPromises()
    },
  }
}

it('saves the text as it was typed, and what is typed meanwhile stays unsaved', async () => {
  const { page, area, press, sent, router } = await openPage()
  let finish!: (answer: object) => void
  // The PUT stays open until `finish` is called, which leaves time to type and to navigate while
  // it is under way.
  save = () => new Promise((resolve) => (finish = resolve))
  await area.setValue('Коротко ')
  await press('Сохранить')
  await area.setValue('Коротко и по делу')
  await router.push('/next')
  expect(router.currentRoute.value.path).toBe('/')
  expect(page.text()).toContain('секунду, потом можно уйти')

  finish({ ok: true })
  await flushPromises()
  // The trailing space shows that the text is neither trimmed nor replaced by what was typed after
  // the click.
  expect(sent()).toEqual([{ cover_letter_prompt: 'Коротко ' }])
  expect(page.text()).toContain('Есть несохранённые изменения')
  expect(page.text()).not.toContain('Сохранено')
})

it('asks before unsaved changes are lost', async () => {
  const { area, press, router } = await openPage()
  await area.setValue('Длинно')
  // Not awaited: the navigation waits for the dialog, so awaiting it here would never reach the
  // press that answers it.
  const staying = router.push('/next')
  await flushPromises()
  await press('Остаться')
  await staying
  expect([router.currentRoute.value.path, area.element.value]).toEqual(['/', 'Длинно'])

  const leaving = router.push('/next')
  await flushPromises()
  await press('Уйти без сохранения')
  await leaving
  expect(router.currentRoute.value.path).toBe('/next')
})

it('keeps what was typed when the session expires', async () => {
  const { page, area } = await openPage()
  await area.setValue('Длинно')
  notifyServerStateEvent('session-reset')
  // `settings` still hold 'Коротко', so 'Длинно' on the next page can come only from a kept draft.
  page.unmount()
  const next = await openPage()
  expect(next.area.element.value).toBe('Длинно')
  expect(next.page.text()).toContain('Есть несохранённые изменения')
})

it.each([
  ['a refusal', () => ({ ok: false, error: 'Слишком длинно' }), 'Слишком длинно', 'Коротко'],
  [
    'an answer that is lost',
    (body: object) => {
      // The text is stored before the 502, so only a fresh look at the server can tell that the
      // save succeeded.
      Object.assign(settings, body)
      return json({}, 502)
    },
    'Сохранено',
    'Новое',
  ],
])('after %s, it shows what the server has', async (_, result, shown, stored) => {
  const { page, area, press } = await openPage()
  save = result
  await area.setValue('Новое')
  await press('Сохранить')
  expect(page.text()).toContain(shown)
  expect([area.element.value, settings.cover_letter_prompt]).toEqual(['Новое', stored])
})

it('never saves the wishes of one HH account to another', async () => {
  const { page, area, press, sent } = await openPage()
  await area.setValue('Для первого аккаунта')
  // The account changes without an event, after the page has loaded. Saving has to notice it
  // before any PUT goes out.
  Object.assign(settings, { hh_session_id: 2, cover_letter_prompt: 'Второй' })
  await press('Сохранить')
  expect(sent()).toEqual([])
  expect(page.text()).toContain('Теперь активен другой аккаунт HH')
  expect(area.element.value).toBe('Для первого аккаунта')

  await press('Показать сохранённые')
  expect(area.element.value).toBe('Второй')
  await press('Очистить')
  await press('Удалить')
  expect(sent()).toEqual([{ cover_letter_prompt: '' }])
  expect(area.element.value).toBe('')
})
