/*
 * Mounts the funnel page against a small in-memory service and checks moves between stages, the
 * full list of a stage, notes, interview preparation and the month filter, mostly under late, lost
 * or failed answers. Each request passes through `answer`, which asks `special` first and
 * otherwise reads or changes `held` and `contacts`. Tests swap `special` between steps to hold
 * back or spoil one kind of request while the others behave as usual. Where a special answer takes
 * the place of a PATCH, the test itself has to make the change that the service would have made.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import type { CrmContact, FunnelCard, FunnelOutcome, FunnelSnapshot } from '@shared/api'
import { STAGES } from '@shared/components/funnel/funnelStages'
import { useToastState } from '@shared/composables/useToast'
import { settingsQuery } from '@shared/lib/serverQueries'
import { notifyServerStateEvent } from '@shared/lib/serverStateBus'
import { dismissToasts } from '../../../test/ui/dismissToasts'
import { fakeService, HUNG, json, type RecordedCall } from '../../../test/ui/fakeService'
import FunnelPage from './FunnelPage.vue'

/** The applications that the service has. */
let held: FunnelCard[]
let contacts: CrmContact[]
/** Returns the answer to a request, or undefined for the usual one. Tests replace it. */
let special: (call: RecordedCall) => Response | Promise<Response> | undefined

beforeEach(() => {
  // Ids run from 1 to 70 and titles from 101 to 170, so 'Вакансия 161' has id 61. The first 60
  // cards have no outcome and count as sent, the last 10 are viewed. Sixty is more than the 40
  // cards of a snapshot and more than the first 50 rows of the full list.
  held = Array.from({ length: 70 }, (_, index) => ({
    id: index + 1,
    vacancy_title: `Вакансия ${index + 101}`,
    employer: 'Полдень',
    applied_at: '2026-09-01T10:00:00Z',
    outcome: index < 60 ? null : 'viewed',
  }))
  contacts = [{ id: 7, name: 'Мария', status: 'accepted', note: 'старая' }]
  special = () => undefined
})
// `toasts` reads the messages outside any component, so they outlive a page and would be counted
// in the next test.
afterEach(dismissToasts)

/**
 * Builds the board from `held` at the moment of the call. The counts cover the whole stage but the
 * cards stop at 40: at the start the sent stage has a count of 60 and 40 cards. An outcome of null
 * belongs to 'sent', here and in the stage list below.
 */
function snapshot(): FunnelSnapshot {
  const of = (stage: string) => held.filter(({ outcome }) => (outcome ?? 'sent') === stage)
  const each = <T>(value: (stage: string) => T) =>
    Object.fromEntries(STAGES.map((stage) => [stage.value, value(stage.value)]))
  return {
    stages: each((stage) => of(stage).length),
    cards: each((stage) => of(stage).slice(0, 40)),
    contacts,
  } as FunnelSnapshot
}

function answer(call: RecordedCall) {
  // An undefined result means that the usual code goes on, so a special answer can pick out a
  // single method or path.
  const own = special(call)
  if (own) return own
  const { method, path, body } = call
  const id = Number(/\d+/.exec(path)?.[0])
  if (method === 'PATCH' && path.includes('/applications/')) {
    // The moved card goes to the end of `held` and so becomes the last of its new stage. An
    // unknown id changes nothing and is still answered with success.
    const card = held.find((each) => each.id === id)
    if (card)
      held = [...held.filter((each) => each !== card), { ...card, ...(body as { outcome: FunnelOutcome }) }]
    return {}
  }
  if (method === 'PATCH') {
    // The body is merged into each contact, which suits the single contact that the tests have.
    contacts = contacts.map((contact) => ({ ...contact, ...(body as { note: string }) }))
    return {}
  }
  if (path.startsWith('/api/funnel/stage')) {
    // The base only makes the relative path parseable; its host is not used.
    const query = new URL(path, 'http://x').searchParams
    const found = held.filter(({ outcome }) => (outcome ?? 'sent') === query.get('stage'))
    // With 60 sent cards, offset 0 and limit 50, end is 50 and has_more is true. Once a card has
    // left, offset 49 returns the last 10 of 59, while offset 50 would return 9 and skip one.
    const end = Number(query.get('offset')) + Number(query.get('limit'))
    return {
      items: found.slice(Number(query.get('offset')), end),
      total: found.length,
      has_more: end < found.length,
      as_of: '2026-09-10T10:00:00Z',
    }
  }
  return snapshot()
}

async function openPage() {
  const calls = fakeService(answer)
  const routes = [{ path: '/:page(.*)', component: { render: () => null } }]
  const router = createRouter({ history: createMemoryHistory(), routes })
  const page = mount(FunnelPage, { attachTo: document.body, global: { plugins: [router] } })
  await flushPromises()
  /** Moves a card to another stage with its select. `within` selects the card on the page or in the full list. */
  async function move(title: string, stage: string, within = '.card') {
    const rows = [...document.querySelectorAll(within)]
    const select = rows.find((row) => row.textContent.includes(title))?.querySelector('select')
    if (!select) throw new Error(`no card "${title}"`)
    // Setting the index fires no event, so the change event is sent by hand. A stage name that is
    // not among the options gives -1, which selects nothing.
    select.selectedIndex = [...select.options].findIndex(({ text }) => text.trim() === stage)
    select.dispatchEvent(new Event('change'))
    await flushPromises()
  }
  async function press(name: string) {
    // An aria-label takes precedence over the text, since that is the name a screen reader gives
    // the button. Of several matches the last one is clicked.
    const found = [...document.querySelectorAll('button')].filter(
      (button) => (button.getAttribute('aria-label') ?? button.textContent.trim()) === name,
    )
    if (!found.length) throw new Error(`no button "${name}" in: ${document.body.textContent}`)
    found.at(-1)?.click()
    await flushPromises()
  }
  // Gives the heading of the section that holds the card, count included, as in 'Интервью 1'. It
  // is undefined when the card is not on the board.
  const stageOf = (title: string) =>
    [...document.querySelectorAll('.card')]
      .find((card) => card.textContent.includes(title))
      ?.closest('section')
      ?.querySelector('h2')?.textContent
  return { page, calls, move, press, stageOf }
}
const toasts = () => useToastState().toasts.value.map(({ message }) => message)
/**
 * Makes an answer that stays open until `release` is called. The Promise constructor runs its
 * callback at once, so `settle` is set before anyone can call it. A promise settles once, so a
 * second release has no effect.
 */
const hold = () => {
  let settle: (answer: Response) => void
  const answered = new Promise<Response>((resolve) => (settle = resolve))
  return { answered, release: (body: object = {}, status = 200) => settle(json(body, status)) }
}

it('moves a card only when the server has, and leaves it in its stage after a refusal', async () => {
  const { move, stageOf, calls } = await openPage()
  const patch = hold()
  special = ({ method }) => (method === 'PATCH' ? patch.answered : undefined)
  await move('Вакансия 101', 'Интервью')
  // The PATCH has no answer yet, so a card that moved ahead of the server would already fail here.
  expect(stageOf('Вакансия 101')).toContain('Отправлено')
  patch.release({ detail: 'нет' }, 409)
  await flushPromises()
  expect(toasts()).toEqual(['Не удалось перенести карточку.'])
  expect(stageOf('Вакансия 101')).toContain('Отправлено')

  special = () => undefined
  await move('Вакансия 101', 'Интервью')
  expect(stageOf('Вакансия 101')).toContain('Интервью')
  await move('Вакансия 101', 'Отправлено')
  // Going back to the first stage sends null, not 'sent': the reverse of the `outcome ?? 'sent'`
  // above.
  expect(calls.filter(({ method }) => method === 'PATCH').at(-1)?.body).toEqual({ outcome: null })
})

it('sends one move of a card at a time, also while another card moves', async () => {
  const { move, calls } = await openPage()
  special = ({ method }) => (method === 'PATCH' ? HUNG : undefined)
  // The first card is moved again after another one. A guard that remembers just the latest card
  // would let a third PATCH through.
  for (const title of ['Вакансия 101', 'Вакансия 102', 'Вакансия 101']) await move(title, 'Интервью')
  expect(calls.filter(({ method }) => method === 'PATCH').map(({ path }) => path)).toEqual([
    '/api/applications/1/outcome',
    '/api/applications/2/outcome',
  ])
})

it('opens the list of stages on a letter, which would move the card to a stage that begins with it', async () => {
  await openPage()
  const select = document.querySelector<HTMLSelectElement>('.card select')!
  select.showPicker = vi.fn()
  // dispatchEvent returns false when a listener has called preventDefault, which works only on a
  // cancelable event. So the expected list means that the letter is held back while the other
  // three keys keep their normal effect.
  const press = (key: string) => select.dispatchEvent(new KeyboardEvent('keydown', { key, cancelable: true }))
  expect(['о', 'ArrowDown', 'Tab', 'Escape'].map(press)).toEqual([false, true, true, true])
  expect(select.showPicker).toHaveBeenCalledTimes(1)
})

it('believes the server, not a lost answer', async () => {
  const { move, stageOf } = await openPage()
  special = (call) => {
    if (call.method !== 'PATCH') return undefined
    // Reset before `answer` is called: it asks `special` first and would otherwise call this
    // function without end. The service then makes the move, and the page sees only a rejected
    // request.
    special = () => undefined
    void answer(call)
    return Promise.reject(new TypeError('Failed to fetch'))
  }
  await move('Вакансия 161', 'Оффер')
  expect(stageOf('Вакансия 161')).toContain('Оффер')
  // After the move the card sits in another section, and the focus has to be found there again.
  expect(document.activeElement?.closest('.card')?.textContent).toContain('Вакансия 161')
  expect(toasts()).toEqual([])
})

it('takes an answer without numbers for a failure, not for an empty funnel', async () => {
  // The status is a success and the body is empty, so the page has to look at the content to see
  // the failure.
  special = () => json({})
  const { page, press } = await openPage()
  expect(page.text()).toContain('Не удалось загрузить воронку')
  special = () => undefined
  await press('Повторить')
  expect(page.text()).toContain('Вакансия 101')
})

it('tells of a screen that did not refresh, unless a newer reload took over', async () => {
  const { page, move } = await openPage()
  const first = hold()
  // The exact path matches the reload that follows a move, not the PATCH itself, so the card does
  // move on the server while the screen waits.
  special = ({ path }) => (path === '/api/funnel' ? first.answered : undefined)
  await move('Вакансия 101', 'Интервью')
  special = () => undefined
  // This second reload succeeds while the first is still open. The late 500 of the first then says
  // nothing about the screen, and no toast is due.
  await (page.vm as unknown as { reload: () => Promise<boolean> }).reload()
  first.release({}, 500)
  await flushPromises()
  expect(toasts()).toEqual([])

  // Here no newer reload takes over, so the same failure has to be reported, in words that say the
  // move itself was made.
  special = ({ path }) => (path === '/api/funnel' ? json({}, 500) : undefined)
  await move('Вакансия 102', 'Интервью')
  expect(toasts()).toEqual(['Карточка перенесена, но экран не обновился — обнови его чуть позже.'])
})

it('does not call the screen out of date because another HH account has become active', async () => {
  let account = 3
  special = ({ path }) =>
    path === '/api/settings' ? json({ filters: {}, hh_session_id: account }) : undefined
  await settingsQuery.refresh()
  const { move, stageOf } = await openPage()
  // The handler reads `account` at each request, so from here on the settings name another account
  // than the one the page started with.
  account = 4
  await move('Вакансия 101', 'Интервью')
  expect([toasts(), stageOf('Вакансия 101')]).toEqual([[], 'Интервью 1'])
})

it('pages through a stage without a gap while cards leave it, also after the list has closed', async () => {
  const { page, press, move } = await openPage()
  const list = () =>
    [...document.querySelectorAll('.row')].map((row) => row.querySelector('a, span + div')?.textContent)
  await press('Отправлено: 60, открыть полный список')
  await vi.waitFor(() => expect(list()).toHaveLength(50))
  await move('Вакансия 103', 'Отказ', '.row')
  expect(document.body.textContent).toContain('Всего в срезе: 59')
  await press('Показать ещё')
  // The service has 59 sent cards left. A page fetched from an offset that ignores the departed
  // card would lose one of them.
  await vi.waitFor(() => expect(list()).toHaveLength(59))

  const patch = hold()
  special = ({ method }) => (method === 'PATCH' ? patch.answered : undefined)
  await move('Вакансия 104', 'Отказ', '.row')
  await press('Закрыть полный список')
  special = () => undefined
  // The held PATCH bypasses the usual code, so the test removes the card itself; id 4 is 'Вакансия
  // 104'. Of 60 sent cards two are now gone, and the 58 on the board shows that the move is
  // finished off although its list was closed.
  held = held.filter(({ id }) => id !== 4)
  patch.release()
  await flushPromises()
  expect(page.text()).toContain('Отправлено58')
})

it('saves a note once for each text, and no reload brings an older one back', async () => {
  const { page, calls } = await openPage()
  const field = page.get('input[placeholder="Заметка…"]')
  const saves = () => calls.filter(({ method }) => method === 'PATCH').map(({ body }) => body)
  const reload = hold()
  // Taken while the note is still 'старая'. It is released after both newer notes are saved, as an
  // answer that was long on its way.
  const before = snapshot()
  special = ({ path }) => (path === '/api/funnel' ? reload.answered : undefined)
  const reloaded = (page.vm as unknown as { reload: () => Promise<boolean> }).reload()
  special = () => undefined

  const slow = hold()
  special = ({ method }) => (method === 'PATCH' ? slow.answered : undefined)
  await field.setValue('новая')
  await field.trigger('blur')
  await field.setValue('самая новая')
  await field.trigger('blur')
  // A second blur with unchanged text must not send it again; the list of saves below has each
  // text once.
  await field.trigger('blur')
  special = () => undefined
  // The held PATCH does not reach `contacts`, so its effect is written by hand before it is
  // released.
  contacts = [{ id: 7, name: 'Мария', status: 'accepted', note: 'новая' }]
  slow.release()
  await flushPromises()
  expect(saves()).toEqual([{ note: 'новая' }, { note: 'самая новая' }])

  reload.release(before)
  await reloaded
  await flushPromises()
  expect((field.element as HTMLInputElement).value).toBe('самая новая')

  await field.setValue('дошла без ответа')
  special = ({ method, body }) => {
    if (method !== 'PATCH') return undefined
    // The note is stored and then answered with 502. No toast may follow, because the server does
    // have the text.
    contacts = [{ ...contacts[0]!, ...(body as { note: string }) }]
    return json({}, 502)
  }
  await field.trigger('blur')
  await flushPromises()
  expect(toasts()).toEqual([])

  await field.setValue('перед уходом')
  special = ({ method }) => (method === 'PATCH' ? json({}, 500) : undefined)
  // The field has had no blur since the last change, so leaving the page is what sends this note.
  page.unmount()
  expect(saves().at(-1)).toEqual({ note: 'перед уходом' })
  await flushPromises()

  // The note could not be saved, so it is there again when the page opens.
  const next = (await openPage()).page
  const kept = next.get<HTMLInputElement>('input[placeholder="Заметка…"]')
  expect(kept.element.value).toBe('перед уходом')
  special = () => undefined
  next.unmount()
  await flushPromises()
  expect(contacts[0]?.note).toBe('перед уходом')
})

it('an open list goes on with the account that has become active elsewhere', async () => {
  let account = 3
  special = ({ path }) => {
    const { searchParams } = new URL(path, 'http://x')
    if (path === '/api/settings') return json({ filters: {}, hh_session_id: account })
    if (path === '/api/funnel') return json({ ...snapshot(), context: { session_id: account } })
    // A stage request that names the former account is refused with 409; one that names the active
    // account gets undefined and so the usual answer.
    return path.includes('/stage') && searchParams.get('session_id') !== String(account)
      ? json({ detail: 'Аккаунт сменился.' }, 409)
      : undefined
  }
  await settingsQuery.refresh()
  const { press } = await openPage()
  account = 4
  // The button still says 60, from the board that was loaded before. A total of 20 therefore
  // proves that the list was fetched anew for the account now active.
  held = held.slice(0, 20)
  await press('Отправлено: 60, открыть полный список')
  await vi.waitFor(() => expect(document.body.textContent).toContain('Всего в срезе: 20'))
  expect(document.body.textContent).not.toContain('Аккаунт сменился.')
})

it('an expired session keeps a note and the answers of an interview preparation', async () => {
  held = [{ ...held[0]!, outcome: 'interview' }]
  let questions = [{ category: 'technical', question: 'Почему вы?' }]
  special = ({ path, method }) => {
    if (path === '/api/interview/prep') return json({ ok: true, questions })
    return method === 'PATCH' ? json({}, 401) : undefined
  }
  const { page, press, calls } = await openPage()
  await page.get('input[placeholder="Заметка…"]').setValue('перезвонить')
  await press('Подготовиться к собеседованию')
  const answerField = () => document.querySelector<HTMLTextAreaElement>('textarea')!
  // The questions are requested with a short delay after the click.
  await vi.waitFor(() => expect(answerField()).toBeTruthy())
  answerField().value = 'Потому что'
  // Assigning a value from a script fires nothing, so the component learns of the answer through
  // this event.
  answerField().dispatchEvent(new Event('input'))
  // Leaving normally saves an unsaved note. After this event it must not: the check below expects
  // neither a PATCH nor a toast.
  notifyServerStateEvent('session-reset')
  page.unmount()
  await flushPromises()
  expect([toasts(), calls.filter(({ method }) => method === 'PATCH')]).toEqual([[], []])

  // The preparation opens by itself once, whether or not its questions can be loaded then.
  const dialog = () => document.querySelector('[aria-modal=true]')
  const known = questions
  // The handler reads `questions` at each request, so the second visit gets none. The dialog still
  // opens, and that uses up its one opening: on the third visit it stays closed until the button
  // is pressed.
  questions = []
  const next = await openPage()
  expect(next.page.get<HTMLInputElement>('input[placeholder="Заметка…"]').element.value).toBe('перезвонить')
  expect(dialog()).not.toBeNull()
  next.page.unmount()
  questions = known
  const last = await openPage()
  expect(dialog()).toBeNull()
  await last.press('Подготовиться к собеседованию')
  await vi.waitFor(() => expect(answerField().value).toBe('Потому что'))
})

it('refuses what is no month, or is yet to come, and asks for the whole month when its list opens', async () => {
  // Moscow is three hours ahead of UTC, so September starts at 2026-08-31T21:00Z there. Month
  // limits computed in UTC would differ from the expected ones.
  vi.stubEnv('TZ', 'Europe/Moscow')
  // Makes October 2026 the current month: 2026-11 is yet to come and 2026-10 is the latest one
  // accepted.
  vi.setSystemTime('2026-10-05T12:00:00Z')
  const { page, press, calls } = await openPage()
  await press('Месяц…')
  const panel = page.get('[role=dialog]')
  ;(panel.element as HTMLElement).hidePopover = () => {}
  // The event is sent by hand to stand for the opening of the popover. A plain Event has no
  // newState, so it is added afterwards.
  panel.element.dispatchEvent(Object.assign(new Event('beforetoggle'), { newState: 'open' }))
  await flushPromises()
  const field = panel.get('input')
  await field.setValue('2026-13')
  await field.trigger('change')
  expect(panel.text()).toContain('Введи месяц в формате ГГГГ-ММ')
  await field.setValue('2026-11')
  await field.trigger('change')
  expect(panel.text()).toContain('Введи месяц с 1970-01 по 2026-10')
  await field.setValue(' 2026-09 ')
  await field.trigger('change')
  await flushPromises()
  await press('Отправлено: ≥40, открыть полный список')
  // The latest request with applied_since belongs to the list that was just opened, not to the
  // board behind it.
  const { searchParams } = new URL(
    calls.findLast(({ path }) => path.includes('applied_since'))?.path ?? '',
    'http://x',
  )
  // Date counts months from 0, so 8 and 9 are the first moments of September and October in local
  // time, and the range ends where the next month starts.
  expect([searchParams.get('applied_since'), searchParams.get('applied_until')]).toEqual(
    [8, 9].map((month) => new Date(2026, month).toISOString()),
  )
})
