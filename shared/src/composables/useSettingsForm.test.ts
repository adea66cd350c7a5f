/*
 * Tests `useSettingsForm` in a page that is mounted under an in-memory router, with a fake service
 * in place of the server. `openForm` gives a test the form and the means to edit it as a user
 * would, and `saves` lists the PUT requests that came of it. Most tests load the form first, since
 * edits are measured against what was loaded, then edit, save and compare the requests with the
 * state the form shows. Several hold an answer back or break the connection to look at what
 * happens in between.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { createMemoryHistory, createRouter, RouterView } from 'vue-router'
import type { UserSettings } from '@shared/api'
import { resetServerQueries } from '@shared/lib/serverQuery'
import { fakeService, json, type RecordedCall } from '../../../test/ui/fakeService'
import { serializeSettings } from './useDirtyTracker'
import { type SettingsFormOptions, useSettingsForm } from './useSettingsForm'

type SettingsForm = ReturnType<typeof useSettingsForm>

const FIELDS = ['llm_model', 'fixed_cover_letter', 'use_cover_letter'] as const
const STORED: UserSettings = {
  filters: {},
  llm_model: 'old',
  fixed_cover_letter: null,
  use_cover_letter: true,
}

let answers: Record<string, (call: RecordedCall) => object | Promise<object>>
let calls: RecordedCall[]
const saves = () => calls.filter(({ method }) => method === 'PUT').map(({ path, body }) => [path, body])

beforeEach(() => {
  resetServerQueries()
  answers = { 'GET /api/settings': () => STORED, 'PUT /api/settings': () => ({ ok: true }) }
  // The table is read at each call, so a test can replace one answer, or all of them, midway. A
  // request without an entry gets an empty object.
  calls = fakeService((call) => answers[`${call.method} ${call.path}`]?.(call) ?? {})
})
afterEach(() => void vi.useRealTimers())

/**
 * The capture handler on the root marks the form as touched before the clicked element handles the
 * click. The link lies in a part marked as independent of the settings, and a click there must not
 * count as touching the form.
 */
async function openForm(options: SettingsFormOptions = { fields: FIELDS }) {
  let form!: SettingsForm
  const page = defineComponent({
    setup() {
      form = useSettingsForm(options)
      return () =>
        h('form', { onClickCapture: form.markTouched }, [
          h('button', { type: 'button' }),
          h('p', { 'data-settings-independent': '' }, [h('a')]),
        ])
    },
  })
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/', component: page },
      { path: '/next', component: { render: () => null } },
    ],
  })
  await router.push('/')
  const wrapper = mount(RouterView, { global: { plugins: [router] } })
  const touch = () => wrapper.get('button').trigger('click')
  // The click has to come first: a change in an untouched form passes for one that a control made
  // by itself. The flush lets watchers run before the test looks at the form.
  const edit = async (change: Partial<UserSettings>) => {
    await touch()
    Object.assign(form.settings ?? {}, change)
    await flushPromises()
  }
  return { form, router, wrapper, touch, edit }
}

/** Holds an answer back until the returned function is called. */
function gate(path: string, value: object): () => Promise<unknown> {
  // The promise runs its callback at once, so `open` is already the real resolver when `gate`
  // returns.
  let open = () => {}
  const wait = new Promise<object>((resolve) => {
    open = () => resolve(value)
  })
  answers[path] = () => wait
  return () => {
    open()
    return flushPromises()
  }
}

it('only the user’s own edits make the form unsaved, and taking them back makes it clean', async () => {
  const { form, wrapper, touch, edit } = await openForm()
  await touch()
  await form.load()
  expect(form.dirty).toBe(false)

  await wrapper.get('a').trigger('click')
  // This value joins the state that edits are compared with. That is why the form is clean again
  // further down, once the switch is back, although the model still differs from the stored 'old'.
  Object.assign(form.settings ?? {}, { llm_model: 'filled in by a control' })
  expect(form.dirty).toBe(false)

  await edit({ use_cover_letter: false })
  expect(form.dirty).toBe(true)
  expect(document.body.classList).toContain('settings-save-active')
  await edit({ use_cover_letter: true })
  expect(form.dirty).toBe(false)
  expect(saves()).toEqual([])
  wrapper.unmount()
  expect(document.body.classList).not.toContain('settings-save-active')
})

it('settings that were read anew, for another owner, are nobody’s edits', async () => {
  const { form, edit } = await openForm()
  await form.load()
  await edit({ use_cover_letter: false })
  // Makes the next `load` ask the server again instead of using the settings it has read before.
  resetServerQueries()
  answers['GET /api/settings'] = () => ({ ...STORED, llm_model: 'theirs' })
  await form.load()
  expect([form.settings?.llm_model, form.dirty]).toEqual(['theirs', false])
})

it('a refused save keeps the edits, says why and can be repeated', async () => {
  vi.useFakeTimers()
  const { form, edit } = await openForm()
  await form.load()
  // A letter of nothing but blanks is refused in the form itself, so no request goes out.
  await edit({ fixed_cover_letter: '  ' })
  await form.save()
  expect(form.error).toMatch('Введи текст')
  expect(saves()).toEqual([])

  await edit({ fixed_cover_letter: 'Здравствуйте' })
  // A refusal with a text shows that text. The 422 further down has none, so the message names the
  // status instead.
  answers['PUT /api/settings'] = () => ({ ok: false, error: 'Слишком коротко' })
  await form.save()
  expect([form.error, form.saveShake, form.dirty]).toEqual(['Слишком коротко', true, true])
  answers['PUT /api/settings'] = () => json({}, 422)
  await form.save()
  expect([form.error, form.saving]).toEqual(['Ошибка сервера (422)', false])

  answers['PUT /api/settings'] = () => ({ ok: true })
  await form.save()
  expect([form.error, form.saved, form.dirty]).toEqual(['', true, false])
  // Not the model, which nobody has changed: it may no longer exist.
  expect(saves().at(-1)?.[1]).toEqual({
    fixed_cover_letter: 'Здравствуйте',
    use_cover_letter: true,
  })
  await vi.advanceTimersByTimeAsync(3500)
  expect(form.saved).toBe(false)
})

it('undoing an edit that may have arrived before the connection broke is sent, too', async () => {
  const { form, edit } = await openForm()
  await form.load()
  await edit({ llm_model: 'new', use_cover_letter: false })
  const stored = answers['GET /api/settings']!
  // The save and any read that could settle its outcome both fail, so the server may hold the old
  // values or the new ones.
  answers['PUT /api/settings'] = answers['GET /api/settings'] = () => json({}, 503)
  await form.save()
  expect(form.error).not.toBe('')
  answers['PUT /api/settings'] = () => ({ ok: true })
  answers['GET /api/settings'] = stored
  // This equals the value first loaded, yet it must be sent, because the broken save may have
  // stored false. Once a save is answered nothing is in doubt, and the last one sends the model
  // alone.
  await edit({ use_cover_letter: true })
  await form.save()
  expect(saves().at(-1)?.[1]).toMatchObject({ llm_model: 'new', use_cover_letter: true })
  await edit({ llm_model: 'newer' })
  await form.save()
  expect(saves().at(-1)?.[1]).toEqual({ llm_model: 'newer' })
})

it('what is edited during a save stays unsaved', async () => {
  const { form, edit } = await openForm()
  await form.load()
  await edit({ fixed_cover_letter: 'Первое' })
  // Held back so that a second `save` and a second edit fall into the middle of the first request.
  // That `save` sends nothing, and the answer settles 'Первое' alone, so 'Второе' stays unsaved.
  const answer = gate('PUT /api/settings', { ok: true })
  const saving = form.save()
  void form.save()
  await edit({ fixed_cover_letter: 'Второе' })
  await answer()
  await saving
  expect([form.saved, form.dirty]).toEqual([false, true])
  expect(saves()).toHaveLength(1)
})

it('a page of switches saves the switches alone, also those that were put back after a lost answer', async () => {
  answers['GET /api/notifications'] = () => ({ schedule_complete: true, new_vacancies: false })
  // The failed boost is reported by a flag of its own. It doesn't keep the notifications from
  // being saved, and nothing is sent for the boost.
  answers['GET /api/resume-boost'] = () => json({}, 500)
  const { form, touch } = await openForm({ withNotifications: true, withBoost: true })
  await form.load()
  expect([form.loadError, form.boostLoadError]).toEqual(['', true])
  await touch()
  form.notifPrefs.schedule_complete = false
  await form.save()
  expect(saves()).toEqual([['/api/notifications', { schedule_complete: false, new_vacancies: false }]])
  expect(form.saved).toBe(true)

  const stored = { schedule_complete: false, new_vacancies: false }
  answers['GET /api/notifications'] = () => stored
  answers['PUT /api/notifications'] = () => {
    // The server stores the switch as on, but its answer and the reads after it fail, so the form
    // can't learn which value is held.
    stored.schedule_complete = true
    answers['GET /api/notifications'] = () => json({}, 503)
    return json({}, 503)
  }
  form.notifPrefs.schedule_complete = true
  await form.save()
  answers = { 'GET /api/notifications': () => stored }
  // Back to false, the last value known to be stored. The form is still dirty, because the server
  // may hold true.
  form.notifPrefs.schedule_complete = false
  expect(form.dirty).toBe(true)
  await form.save()
  expect(saves().at(-1)?.[1]).toEqual({ schedule_complete: false, new_vacancies: false })
})

it('a model that a picker resolved saves itself and is no edit', async () => {
  const { form, touch } = await openForm()
  await form.load()
  await touch()
  // While this answer is held back, the form already shows the new model and stays clean, even
  // though it was touched.
  const answer = gate('PUT /api/settings', { ok: true })
  const saving = form.persistResolvedModel('llm_model', 'new')
  expect([form.settings?.llm_model, form.dirty]).toEqual(['new', false])
  await answer()
  await saving
  await form.persistResolvedModel('llm_model', 'new')
  expect(saves()).toEqual([['/api/settings', { llm_model: 'new' }]])

  // After a refusal the form returns to 'new', the last model that was saved, so an error remains
  // but no edit. Asking for 'new' a second time above sent nothing.
  answers['PUT /api/settings'] = () => ({ ok: false, error: 'Нет такой модели' })
  await form.persistResolvedModel('llm_model', 'gone')
  expect(form.settings?.llm_model).toBe('new')
  expect([form.error, form.dirty]).toEqual(['Нет такой модели', false])
})

it('a form save waits for a model that is being saved, and settles what it left open', async () => {
  const { form, edit } = await openForm()
  await form.load()
  await edit({ fixed_cover_letter: 'Письмо' })
  const refuse = gate('PUT /api/settings', { ok: false, error: 'Позже' })
  void form.persistResolvedModel('llm_model', 'new')
  const saving = form.save()
  await flushPromises()
  // This one request is the model's; the form save is waiting for its answer. After the refusal it
  // sends the model together with the letter, and its success clears the error.
  expect(saves()).toHaveLength(1)
  // Set before the refusal is let through, because the form save goes out during `refuse`. The
  // model's request already waits on its own promise and isn't affected.
  answers['PUT /api/settings'] = () => ({ ok: true })
  await refuse()
  await saving
  expect(saves().at(-1)?.[1]).toMatchObject({ llm_model: 'new', fixed_cover_letter: 'Письмо' })
  expect([form.error, form.dirty]).toEqual(['', false])
})

it.each([
  ['staying', '/', (form: SettingsForm) => form.resolveLeave(false)],
  ['leaving without saving', '/next', (form: SettingsForm) => form.resolveLeave(true)],
  ['saving and leaving', '/next', (form: SettingsForm) => form.saveAndLeave()],
])('unsaved edits hold a navigation until the user answers: %s', async (_title, path, answer) => {
  const { form, router, edit } = await openForm()
  await form.load()
  await edit({ use_cover_letter: false })
  // Awaiting the push here would hang: it settles only when the prompt has been answered.
  const leaving = router.push('/next')
  await flushPromises()
  expect([form.leavePrompt, router.currentRoute.value.path]).toEqual([true, '/'])
  void answer(form)
  await leaving
  expect([form.leavePrompt, router.currentRoute.value.path]).toEqual([false, path])
})

it('a failed save doesn’t let the user go, and a closed page cancels what was waiting', async () => {
  const { form, router, wrapper, edit } = await openForm()
  await form.load()
  await edit({ use_cover_letter: false })
  answers['PUT /api/settings'] = () => json({}, 400)
  const leaving = router.push('/next')
  await flushPromises()
  await form.saveAndLeave()
  expect(form.leavePrompt).toBe(true)

  const unload = new Event('beforeunload', { cancelable: true })
  // A page that cancels `beforeunload` asks the browser to confirm before it closes.
  window.dispatchEvent(unload)
  expect(unload.defaultPrevented).toBe(true)

  // The failed save left the navigation waiting. Unmounting refuses it, so `leaving` settles and
  // the route stays at '/'. The next push meets no prompt.
  wrapper.unmount()
  await leaving
  expect(router.currentRoute.value.path).toBe('/')
  await router.push('/next')
  expect(router.currentRoute.value.path).toBe('/next')
})

it('equal settings have one text, whatever the order of their keys', () => {
  // Keys are sorted at every depth and `undefined` is written as null, so `a` comes before `b` and
  // `c` before `d`. Arrays keep their order, which carries meaning.
  expect(serializeSettings({ b: [1, { d: undefined, c: 2 }], a: undefined })).toBe(
    '{"a":null,"b":[1,{"c":2,"d":null}]}',
  )
  expect(serializeSettings([1, 2])).not.toBe(serializeSettings([2, 1]))
})
