/*
 * Runs the networking page against a fake sidecar whose queue is the module's `contacts` array.
 * `open` fills that array and mounts the page behind a router; the default update handler writes
 * changes back through `store`, so a later read returns what was saved, as with a real service.
 * Tests replace single handlers to delay, lose or refuse answers and emit `task_update` events to
 * make the page reload. Most of them turn on the difference between stored texts and texts typed
 * in a card but not yet saved, because such drafts block a run.
 */
import { flushPromises, mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter, type Router } from 'vue-router'
import { initAuth } from '@/auth'
import type { NetworkingContact, NetworkingContactPatch } from '@/lib/SidecarClient'
import { resetRunStore } from '@/stores/run'
import { useToastState } from '@shared/composables/useToast'
import { hasDrafts } from '@shared/lib/unloadWarning'
import { HUNG } from '../../../test/ui/fakeService'
import { fakeSidecar, refusal } from '../../../test/ui/fakeSidecar'
import NetworkingPage from './NetworkingPage.vue'

/**
 * The texts are derived from the id, so a text found in a card tells whose it is. Overrides are
 * spread last and replace the defaults.
 */
const person = (id: number, status: NetworkingContact['status'], texts: Partial<NetworkingContact> = {}) => ({
  id,
  name: `Человек ${id}`,
  headline: 'Recruiter',
  profile_url: `https://www.linkedin.com/in/${id}/`,
  status,
  note: `Записка ${id}`,
  followup: `Сообщение ${id}`,
  bump: '',
  ...texts,
})

let sidecar: ReturnType<typeof fakeSidecar>
/**
 * Handlers read this variable when they are called, so assigning a new array changes the next
 * answer without touching the handler.
 */
let contacts: ReturnType<typeof person>[]
let page: VueWrapper
let router: Router

/** The sidecar's part in a change. */
function store(body: unknown) {
  // Builds a new array and new objects instead of changing the old ones, so an answer captured
  // earlier keeps the state of its time.
  const { id, ...patch } = body as NetworkingContactPatch
  contacts = contacts.map((contact) => (contact.id === id ? { ...contact, ...patch } : contact))
}

async function open(people: typeof contacts, query: Record<string, string> = {}) {
  contacts = people
  router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/networking', component: NetworkingPage },
      { path: '/', component: { template: '<p>home</p>' } },
    ],
  })
  await router.push({ path: '/networking', query })
  // Mounted through a `RouterView`, so that going to another route really replaces the page and
  // its question about unsaved texts can step in. The document is needed for focus checks.
  page = mount({ template: '<RouterView />' }, { attachTo: document.body, global: { plugins: [router] } })
  await settle()
}
async function settle() {
  // One answer can lead to another request, whose answer needs a round of its own; five rounds
  // cover such chains. Deadlines do not pass here, so tests about them advance a fake clock.
  for (let turn = 0; turn < 5; turn++) await flushPromises()
}
const button = (text: string, within: Pick<VueWrapper, 'findAll'> = page) =>
  within.findAll('button').find((found) => found.text() === text)!
/**
 * A disabled button has the attribute with an empty value, so its presence has to be tested, not
 * its truthiness.
 */
const isOff = (text: string) => button(text).attributes('disabled') !== undefined
/**
 * Matches by part of the text: "Человек 1" would also be found in "Человек 10", so ids have to
 * stay below ten.
 */
const card = (id: number) => page.findAll('article').find((found) => found.text().includes(`Человек ${id}`))!
const textOf = (id: number) => card(id).get('textarea').element.value
/**
 * Leaving out `within` passes undefined on, which makes `button` fall back to the whole page.
 */
async function click(text: string, within?: Pick<VueWrapper, 'findAll'>) {
  await button(text, within).trigger('click')
  await settle()
}
const updates = () => sidecar.sent('POST /networking/contacts/update')
const started = () => sidecar.sent('POST /tasks').map((task) => (task as { params: object }).params)
const toasts = () => useToastState().toasts.value.map(({ message }) => message)
/**
 * The task id stays the same, so a later state is an update of the same task and not a second one.
 */
const networkingTask = (state: string) => ({ task_id: 'n', kind: 'networking' as const, state })

beforeEach(async () => {
  sidecar = fakeSidecar()
  Object.assign(sidecar.on, {
    'GET /health': () => ({ ok: true, linkedin_session: 'saved' }),
    'GET /networking/queue': () => ({ ok: true, contacts }),
    'POST /networking/contacts/update': ({ body }: { body: unknown }) => {
      store(body)
      return { ok: true }
    },
    'POST /tasks': () => ({ ok: false, error: 'run_start_busy' }),
  })
  await initAuth()
})
afterEach(() => {
  page.unmount()
  resetRunStore()
  for (const { id } of useToastState().toasts.value) useToastState().dismiss(id)
})

it('confirms the text that is in the card, and starts no run while any text is unsaved', async () => {
  await open([person(1, 'pending'), person(2, 'confirmed'), person(3, 'accepted')])
  const run = 'Проверить (dry-run)'
  await card(1).get('textarea').setValue('Привет')
  expect(isOff(run)).toBe(true)
  await click('Перед отправкой сохрани или подтверди изменённые тексты.')
  expect(document.activeElement).toBe(card(1).get('textarea').element)
  // Typing the stored text again ends the draft: what counts is the difference from the queue, not
  // that the field was touched.
  await card(1).get('textarea').setValue('Записка 1')
  expect(isOff(run)).toBe(false)

  await card(1).get('textarea').setValue('Привет')
  await card(3).get('textarea').setValue('Вопрос')
  await click('Сохранить черновик', card(3))
  await click('Подтвердить', card(1))
  // Confirming sends the text together with the new status in one request, so what is confirmed is
  // what the card shows. The field depends on the stage: `note` for a pending invitation,
  // `followup` for an accepted one.
  expect(updates()).toEqual([
    { id: 3, followup: 'Вопрос' },
    { id: 1, status: 'confirmed', note: 'Привет' },
  ])
  await click(run)
  expect(started()).toEqual([{ mode: 'execute', dry_run: true }])
})

it('confirms an invitation without a note, but no empty message', async () => {
  await open([person(1, 'pending'), person(2, 'accepted'), person(3, 'bump_ready')])
  // A single space counts as no text. An invitation may go out without a note, so only the two
  // later stages are blocked, which gives the two hints counted below.
  for (const id of [1, 2, 3]) await card(id).get('textarea').setValue(' ')
  expect(['Подтвердить', 'Подтвердить follow-up', 'Подтвердить bump'].map(isOff)).toEqual([false, true, true])
  expect(page.text().match(/Нужен текст сообщения/g)).toHaveLength(2)
  await card(3).get('textarea').setValue('Вопрос')
  expect(isOff('Подтвердить bump')).toBe(false)
})

it('notices that LinkedIn has signed the user out, and that they have signed in again', async () => {
  vi.useFakeTimers()
  await open([person(1, 'confirmed')])
  const signedIn = sidecar.on['GET /health']!
  sidecar.on['GET /health'] = () => ({ ok: true, linkedin_session: 'missing' })
  // The page still believes in the session when this is pressed; the press is what makes it check
  // again. From then on it has to ask by itself, as nothing but time passes before the button is
  // usable again.
  await click('Проверить (dry-run)')
  expect(page.text()).toContain('Сначала войди в LinkedIn на Главной')
  expect(isOff('Проверить (dry-run)')).toBe(true)
  sidecar.on['GET /health'] = signedIn
  await vi.advanceTimersByTimeAsync(3000)
  expect(isOff('Проверить (dry-run)')).toBe(false)
})

it('asks before it drops a text that the user has typed', async () => {
  await open([person(1, 'pending')])
  await card(1).get('textarea').setValue('Привет')
  // A sign-out must not ask a second time.
  expect(hasDrafts()).toBe(false)
  // Not awaited, because the navigation stays pending until the question is answered, and the
  // answer is given a few lines below.
  void router.push('/')
  await settle()
  // Dialogs are outside the page's element.
  const save = [...document.querySelectorAll('button')].find(
    (found) => found.textContent === 'Сохранить и уйти',
  )
  save?.click()
  await settle()
  expect(updates()).toEqual([{ id: 1, note: 'Привет' }])
  expect(page.text()).toBe('home')
})

it('repeats a reload that a decision has overtaken, and keeps the decision', async () => {
  await open([person(1, 'pending'), person(2, 'pending')])
  let answer: (snapshot: object) => void = () => {}
  // The queue as it was before the decision, with the first person still pending.
  const stale = { ok: true, contacts: [...contacts] }
  const { 'GET /networking/queue': read } = sidecar.on
  sidecar.on['GET /networking/queue'] = () => new Promise((resolve) => (answer = resolve))
  sidecar.emit({ type: 'task_update', task: networkingTask('completed') })
  await settle()
  expect(page.text()).toContain('Обновляем очередь…')
  // The third person is absent from the stale answer, so their card can appear only if the page
  // reads the queue a second time. The normal handler is restored before the decision, so that
  // this repeated read gets the current state.
  contacts = [...contacts, person(3, 'pending')]
  sidecar.on['GET /networking/queue'] = read!
  await click('Пропустить', card(1))
  // Arrives after the first person was skipped and still lists them as pending. Taking it as it is
  // would bring their card back.
  answer(stale)
  await settle()
  expect(page.findAll('article').map((found) => found.get('textarea').element.value)).toEqual([
    'Записка 2',
    'Записка 3',
  ])
})

it('keeps the people when an answer lacks them', async () => {
  await open([person(1, 'pending')])
  sidecar.on['GET /networking/queue'] = () => ({ ok: true })
  sidecar.emit({ type: 'task_update', task: networkingTask('completed') })
  await settle()
  expect(page.text()).toContain('Не удалось обновить очередь.')
  expect(textOf(1)).toBe('Записка 1')
})

it('forgets texts that are stored already, and those for people who are gone: nobody could save them', async () => {
  await open([person(1, 'pending'), person(2, 'pending'), person(3, 'pending'), person(4, 'sent')])
  for (const id of [1, 2, 3]) await card(id).get('textarea').setValue(`Новое ${id}`)
  // Each draft ends for its own reason: the first text equals what is now stored, the second
  // person is no longer in the queue, and the third was withdrawn and has no text to edit. One
  // draft left over would keep the run blocked with no card to resolve it in.
  contacts = [person(1, 'pending', { note: 'Новое 1' }), person(3, 'withdrawn'), person(4, 'sent')]
  sidecar.emit({ type: 'task_update', task: networkingTask('completed') })
  await settle()
  expect(isOff('Проверить (dry-run)')).toBe(false)
})

it.each([true, false])(
  'looks at the queue when the answer to a change is lost (stored: %s)',
  async (isStored) => {
    await open([person(1, 'pending')])
    // Both variants reject in the same way and differ only in whether the change was written
    // first. The page therefore has to read the queue again to know whether to report a failure.
    sidecar.on['POST /networking/contacts/update'] = ({ body }) => {
      if (isStored) store(body)
      return Promise.reject(new TypeError('Failed to fetch'))
    }
    await card(1).get('textarea').setValue('Привет')
    await click('Подтвердить')
    expect(toasts()).toEqual(isStored ? [] : ['Не удалось сохранить изменение.'])
    if (isStored) expect(page.text()).toContain('Подтверждено инвайтов: 1')
    else {
      expect(textOf(1)).toBe('Привет')
      expect(card(1).get('[role=alert]').text()).toContain('Текст остался в карточке')
    }
  },
)

it('unlocks a card when the sidecar hangs, and takes an answer that comes later', async () => {
  await open([person(1, 'pending')])
  // Switched on after loading, so that only the waits that follow are under the test's control.
  vi.useFakeTimers()
  sidecar.on['POST /networking/contacts/update'] = () => HUNG
  let answer: (snapshot: object) => void = () => {}
  sidecar.on['GET /networking/queue'] = () => new Promise((resolve) => (answer = resolve))
  await click('Подтвердить')
  // The two deadlines run one after the other: 15 seconds until the change is given up and the
  // card is usable again, then 15 more until reading the queue is given up too.
  await vi.advanceTimersByTimeAsync(15_000)
  expect(card(1).get('[role=alert]').text()).toContain('попробуй ещё раз')
  expect(isOff('Пропустить')).toBe(false)
  await vi.advanceTimersByTimeAsync(15_000)
  expect(page.text()).toContain('Не удалось обновить очередь.')
  // Giving up only ends the waiting. An answer that comes afterwards is newer than what is shown,
  // so it is taken over and both error messages go.
  answer({ ok: true, contacts: [person(1, 'confirmed')] })
  await settle()
  expect(page.text()).toContain('Подтверждено инвайтов: 1')
  expect(page.text()).not.toContain('Не удалось')
})

it('shows a decision that a hanging sidecar stores late, with an editor for what was typed since', async () => {
  await open([person(1, 'pending')])
  vi.useFakeTimers()
  let answer: (body: object) => void = () => {}
  sidecar.on['POST /networking/contacts/update'] = () => new Promise((resolve) => (answer = resolve))
  await click('Подтвердить')
  await vi.advanceTimersByTimeAsync(15_000)
  await card(1).get('textarea').setValue('Привет')
  // The sidecar stores the decision without the text that was typed after the deadline. The person
  // is now confirmed, yet "Привет" is still unsaved, so the run has to stay blocked and the card
  // needs an editor until the text is confirmed as well.
  store({ id: 1, status: 'confirmed' })
  answer({ ok: true })
  await settle()
  expect(page.text()).toContain('Подтверждено инвайтов: 1')
  expect(page.text()).not.toContain('Не удалось')
  expect(isOff('Проверить (dry-run)')).toBe(true)

  sidecar.on['POST /networking/contacts/update'] = ({ body }) => {
    store(body)
    return { ok: true }
  }
  await click('Подтвердить', card(1))
  expect(contacts).toMatchObject([{ status: 'confirmed', note: 'Привет' }])
  expect(isOff('Проверить (dry-run)')).toBe(false)
})

it('lets the user say what became of a message once no run is in progress', async () => {
  // Set before the page opens, so the run is known from the start and not through an event.
  sidecar.tasks = [networkingTask('running')]
  await open([person(1, 'followup_uncertain')])
  const found = 'Проверено: не отправлено — вернуть черновик'
  expect(isOff(found)).toBe(true)
  sidecar.emit({ type: 'task_update', task: networkingTask('completed') })
  await settle()
  // The sidecar may know of a run that the page does not. Its refusal has to end in advice on the
  // card, with the button still there for the next attempt.
  sidecar.on['POST /networking/contacts/resolve'] = () => refusal(409, 'run_active')
  await click(found)
  expect(card(1).text()).toContain('Останови запуск и попробуй ещё раз.')
  sidecar.on['POST /networking/contacts/resolve'] = () => {
    store({ id: 1, status: 'accepted' })
    return { status: 'accepted' }
  }
  await click(found)
  // An accepted contact is edited through its `followup`, so this text shows that the message is a
  // draft again.
  expect(textOf(1)).toBe('Сообщение 1')
})

it('knows a sign-in to LinkedIn that is newer than the connection to the sidecar', async () => {
  const { 'GET /health': signedIn } = sidecar.on
  // An answer without `linkedin_session` counts as not signed in.
  sidecar.on['GET /health'] = () => ({ ok: true })
  await open([])
  expect(page.text()).toContain('Сначала войди в LinkedIn')
  expect(isOff('Найти людей')).toBe(true)
  page.unmount()
  sidecar.on['GET /health'] = signedIn!
  // The connection is not set up again in between, so the page has to ask for the sign-in state
  // itself when it opens.
  await open([])
  expect(isOff('Найти людей')).toBe(false)
})

it('looks for the recruiter of the vacancy that it was opened for', async () => {
  const vacancy = { vacancy_title: 'Аналитик', vacancy_url: 'https://hh.ru/vacancy/1' }
  await open([], { company: ' Маяк ', role: 'recruiter', ...vacancy })
  expect(page.text()).toContain('по вакансии «Аналитик»')
  await page.get('[role=spinbutton]').setValue('')
  await page.get('form').trigger('submit')
  await settle()
  // The company is trimmed, and the emptied limit is sent as an empty string, not as 0. `sequence`
  // is not in the query; the page adds it for a search that comes from a vacancy.
  const search = { mode: 'discover', company: 'Маяк', role: 'recruiter', limit: '', sequence: 'after_apply' }
  expect(started()).toEqual([{ ...search, ...vacancy }])
})

it('brings a text back to its user after an expired session', async () => {
  await open([person(1, 'pending')])
  await card(1).get('textarea').setValue('Привет')
  const token = sidecar.hostToken
  // With the token gone from the host, this ends the session while the page is still open, as an
  // expiry would. The draft has to outlast both that and the unmounting below.
  sidecar.hostToken = null
  await initAuth()
  page.unmount()
  expect(hasDrafts()).toBe(true)
  sidecar.hostToken = token
  await initAuth()
  resetRunStore({ keepDrafts: true })
  // The queue still holds "Записка 1", so "Привет" can come only from the draft that `keepDrafts`
  // preserved through the reset.
  await open(contacts)
  expect(textOf(1)).toBe('Привет')
})

it('shows nothing of a user who has signed out', async () => {
  // A number that appears nowhere else in the test data, so finding it in the page text means that
  // the metrics are shown.
  const total = { sent: 731, accepted: 0, replied: 0, acceptance_rate: 0, reply_rate: 0 }
  sidecar.on['GET /networking/queue'] = () => ({ ok: true, contacts, metrics: { total, by_sequence: {} } })
  await open([person(1, 'pending')])
  expect(page.text()).toContain('731')
  await card(1).get('textarea').setValue('Привет')
  resetRunStore()
  await settle()
  expect(page.text()).not.toContain('Человек 1')
  expect(page.text()).not.toContain('731')
  // Awaited on purpose: the reset has dropped the draft, so no question may hold the navigation
  // up. If one did, this line would not finish.
  await router.push('/')
  expect(page.text()).toBe('home')
})
