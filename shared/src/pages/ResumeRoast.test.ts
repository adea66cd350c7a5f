/*
 * Mounts the resume review page against a fake server and drives it as a user would, by the text
 * of its buttons and the labels of its fields. Requests go to answer(), which prefers a test's own
 * entry in special and otherwise builds its reply from account and onHh, the two variables that
 * play the state of the server. A test moves the server by changing these, and tells the page with
 * notifyServerStateEvent, or leaves it to find out. Many tests unmount the page and open it again,
 * because much of what they check is what outlives a visit. The usual order is openPage or
 * openPlan, then presses, then expectations on the page's text and on the recorded request bodies.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { createApi, type ResumeSections } from '@shared/api'
import { keptDrafts } from '@shared/lib/keptDrafts'
import { dashboardQuery } from '@shared/lib/serverQueries'
import { notifyServerStateEvent, onServerStateEvent } from '@shared/lib/serverStateBus'
import { hasDrafts } from '@shared/lib/unloadWarning'
import { fakeService, HUNG, json, type RecordedCall } from '../../../test/ui/fakeService'
import { reconnect } from '../../../test/ui/reconnect'
import ResumeRoast from './ResumeRoast.vue'

/**
 * A prefix rather than a whole address: the account number or a letter is appended, so account 3
 * has the resume that ends in 13. Inside this module the name hides the global URL class.
 */
const URL = 'https://hh.ru/resume/1'
/**
 * Set against ON_HH this makes four changes: title, skills, about and the second job. The null
 * means that the first job stays as it is, so the button counts (4) in the tests start from here.
 */
const PLAN: ResumeSections = {
  title: 'Новый',
  skills: ['Go'],
  about: 'Новое',
  experience: [null, { description: 'Новое место' }],
}
const ON_HH: ResumeSections = {
  title: 'Старый',
  skills: ['Word'],
  about: 'Старое',
  experience: [{ description: 'А' }, { description: 'Б' }],
}
/**
 * The second text contains the first, and the page is expected to show "Опыт силён" once. A text
 * event thus carries the whole review so far and replaces the one before it, rather than adding to
 * it.
 */
const REVIEW = ['{"text":"Опыт"}', '{"text":"Опыт силён"}', '[DONE]']

type Answer = Response | object | Promise<Response | object>
/** Answers that a test uses instead of the usual ones, by path. */
let special: Record<string, (call: RecordedCall) => Answer>
/**
 * The id of the HH account that is active on the server, read anew at each call. Changing it alone
 * imitates a switch made elsewhere, of which the page has not been told; a test that wants the
 * page to know sends hh-session-switched as well.
 */
let account: number
/** The texts of the resume on HH. */
let onHh: ResumeSections

// The page keeps state outside the component, so unmounting is not enough to separate the tests. A
// session reset doesn't do it alone either: typed texts are meant to survive one, hence the
// clearing of keptDrafts and localStorage.
beforeEach(() => {
  onHh = ON_HH
  notifyServerStateEvent('session-reset')
  keptDrafts.clear()
  localStorage.clear()
  special = {}
  account = 3
  // The rest of `crypto` computes hashes in another thread, for which a test can't wait.
  const randomUUID = crypto.randomUUID.bind(crypto)
  // The function was bound to the real object first, because randomUUID throws when it is called
  // on any other receiver, such as this plain object.
  vi.stubGlobal('crypto', { randomUUID })
  createApi(() => 'Bearer token')
})
afterEach(() => {
  vi.unstubAllGlobals()
  createApi(() => '')
})

/**
 * Returns an event stream in small pieces, some of which end in the middle of a letter. With `fails`, the connection
 * breaks at the end.
 */
function stream(events: string[], fails = false): Response {
  // The text is encoded before it is cut, so a cut can fall inside a two-byte Cyrillic letter. In
  // the first event of REVIEW the letters start at byte 15, so "ы" takes bytes 19 and 20, and the
  // cut at 20 splits it. A reader that decoded each piece by itself would garble it.
  const bytes = new TextEncoder().encode(events.map((event) => `data: ${event}\n\n`).join(''))
  let at = 0
  const body = new ReadableStream({
    pull(controller) {
      // The first argument is evaluated before the assignment in the second, so the first call
      // sends bytes 0 to 4 and leaves at on 5. An error would discard pieces still queued, but by
      // default pull runs only when the queue is empty, so with fails the reader has had all the
      // bytes before the break.
      if (at < bytes.length) controller.enqueue(bytes.slice(at, (at += 5)))
      else if (fails) controller.error(new TypeError('network error'))
      else controller.close()
    },
  })
  return new Response(body, { headers: { 'Content-Type': 'text/event-stream' } })
}

/**
 * The entry in special is looked up at the time of the call, so a test may add, delete or replace
 * entries while the page is open, or assign a whole new object. A path without a case gets a bare
 * success.
 */
function answer(call: RecordedCall): Answer {
  const path = call.path.replace('/api', '')
  const own = special[path]
  if (own) return own(call)
  switch (path) {
    case '/health':
      return { status: 'ok' }
    case '/auth/me':
      return { user_id: 7 }
    case '/settings':
      return { ok: true, filters: {} }
    case '/dashboard':
      return { hh_session: { id: account, is_valid: true } }
    case '/resumes':
      return { ok: true, items: [{ url: `${URL}${account}`, title: `Резюме ${account}` }] }
    case '/roast':
      return stream(REVIEW)
    case '/rewrite/preview':
      // These previous texts are fixed, whereas the next path reports onHh as it is now. After an
      // apply or a change on HH the two differ, and the page has to go by the second.
      return { ok: true, proposed: PLAN, previous: ON_HH, comments: 'Смотри' }
    case '/rewrite/preview/previous':
      return { ok: true, previous: onHh }
    case '/rewrite/apply':
      return apply(call)
  }
  return { ok: true }
}

/**
 * Plays HH's side of a write. A section that wasn't sent stays, and so does a job whose entry is
 * null or absent: PLAN over ON_HH gives the jobs "А" and "Новое место". The list keeps the length
 * it has on HH. A new object is assigned instead of changing the old one, because onHh starts as
 * the shared constant ON_HH. The snapshot_id is what an undo must send back.
 */
function apply({ body }: RecordedCall) {
  const { experience = [], ...sections } = (body as { sections: ResumeSections }).sections
  const jobs = onHh.experience?.map((job, index) => experience?.[index] ?? job)
  onHh = { ...onHh, ...sections, experience: jobs }
  return { ok: true, message: 'Обновлено', can_undo: true, snapshot_id: 5 }
}

/** Waits for all answers, including event streams, whose pieces arrive one after another. */
const settle = async () => {
  // A fixed allowance, not a wait for a condition. REVIEW is 79 bytes long and arrives in 16
  // pieces, which fits; a much longer stream in a new test may need more turns.
  for (let turn = 0; turn < 60; turn++) await flushPromises()
}

/**
 * Each visit gets its own list of calls, so bodies() tells what this visit has asked for and
 * nothing of the visits before it. The page is attached to the document because focus works only
 * on connected elements.
 */
async function openPage() {
  const calls = fakeService(answer)
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/:all*', component: {} }] })
  const page = mount(ResumeRoast, { attachTo: document.body, global: { plugins: [router] } })
  await settle()
  return {
    page,
    // Takes the first button whose text begins with the name, so "Применить выбранное" fits
    // whatever count follows it. A disabled button throws like a missing one, since a click on it
    // would do nothing and the test would go on unaware.
    async press(name: string) {
      const found = page.findAll('button').find((button) => button.text().startsWith(name))
      if (!found || (found.element as HTMLButtonElement).disabled)
        throw new Error(`no "${name}" in: ${page.text()}`)
      await found.trigger('click')
      await settle()
    },
    // Follows the label's for attribute to the field, which also checks that the two are tied
    // together. If no label has exactly this text, the selector looks for the id "undefined" and
    // get() throws.
    field: (name: string) =>
      page.get<HTMLInputElement>(
        `[id="${page
          .findAll('label')
          .find((label) => label.text() === name)
          ?.attributes('for')}"]`,
      ),
    tick: (name: string) => page.get<HTMLInputElement>(`input[aria-label="${name}"]`),
    bodies: (path: string) => calls.filter((call) => call.path === `/api${path}`).map(({ body }) => body),
  }
}

type Page = Awaited<ReturnType<typeof openPage>>

/**
 * Leaves the page with the review done and its proposed edits open, with nothing written to HH
 * yet.
 */
async function openPlan(): Promise<Page> {
  const opened = await openPage()
  await opened.press('Прожарить резюме')
  await opened.press('Применить')
  return opened
}

it('shows a review whole, and its plan from one request, also to whoever has left meanwhile', async () => {
  let finish!: (plan: object) => void
  // The executor runs at once, so finish is set as soon as the request reaches the fake server.
  // The request then hangs until the test calls finish, here after the page that sent it is gone.
  special['/rewrite/preview'] = () => new Promise((resolve) => (finish = resolve))
  const first = await openPage()
  await first.press('Прожарить резюме')
  expect(first.page.get('.reading').text()).toBe('Опыт силён')
  first.page.unmount()

  const { page, press, bodies } = await openPage()
  expect(page.text()).toContain('Показан результат прошлой прожарки')
  // The second visit sends no request for a plan of its own and still receives the one that the
  // first visit began.
  expect(bodies('/rewrite/preview')).toEqual([])
  finish({ ok: true, proposed: PLAN, previous: ON_HH })
  await settle()
  await press('Применить')
  expect(page.findAll('.plan-row').map((row) => row.attributes('aria-label'))).toEqual([
    'Заголовок',
    'Навыки (1)',
    'О себе',
    'Место №2',
  ])
})

// Each row gives the answer to the review request and the message it must lead to. The test runs
// it twice: first with no review to return to, where the choice of a resume must come back, then
// over a finished review, which must stay readable beside the message.
it.each<[string, () => Response, string]>([
  ['a refusal', () => json({ error: 'operation_in_progress' }), 'Эта прожарка ещё идёт.'],
  ['an answer without a reason', () => json({ ok: true }), 'Разбор прервался.'],
  ['an error event', () => stream(['{"error":"Лимит исчерпан"}']), 'Лимит исчерпан'],
  ['an empty review', () => stream(['{"text":" "}', '[DONE]']), 'Разбор не содержит ответа.'],
  ['a stream without text', () => stream([]), 'Разбор прервался.'],
  ['a lost connection', () => stream([], true), 'Нет связи с сервером.'],
])('after %s the former review is back, and without one the choice of a resume', async (_, refused, text) => {
  special['/roast'] = refused
  const first = await openPage()
  await first.press('Прожарить резюме')
  expect(first.page.text()).toContain(text)
  first.page.unmount()

  const next = await openPage()
  expect(next.page.text()).toContain('Какое резюме разобрать')
  delete special['/roast']
  await next.press('Прожарить резюме')
  next.page.unmount()
  const { page, press } = await openPage()
  special['/roast'] = refused
  await press('Прожарить заново')
  expect(page.get('.reading').text()).toBe('Опыт силён')
  expect(page.text()).toContain(text)
})

// Without an error the stream simply closes before [DONE]. That has to count as broken off too, or
// half a review would pass for a whole one.
it.each([false, true])(
  'keeps what had arrived when a stream broke off (with an error: %s)',
  async (fails) => {
    special['/roast'] = () => stream(['{"text":"Начало"}'], fails)
    const first = await openPage()
    await first.press('Прожарить резюме')
    first.page.unmount()
    const { page, press, bodies } = await openPage()
    expect(page.text()).toContain('Прожарка прервана.')
    expect(page.get('.reading').text()).toBe('Начало')
    delete special['/roast']
    await press('Прожарить заново')
    expect(bodies('/roast')).toMatchObject([{ is_retry: true }])
    expect(page.get('.reading').text()).toBe('Опыт силён')
  },
)

it('gives up a review that falls silent, and keeps its beginning', async () => {
  // This stream sends its one event and is neither closed nor failed, so nothing but a timer of
  // the page's own can end the wait.
  const body = new ReadableStream({
    start: (controller) => controller.enqueue(new TextEncoder().encode('data: {"text":"Начало"}\n\n')),
  })
  special['/roast'] = () => new Response(body, { headers: { 'Content-Type': 'text/event-stream' } })
  const { page, press } = await openPage()
  // Just these two are faked, and only once the page is open. press() still has to settle through
  // flushPromises while the clock stands still.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await press('Прожарить резюме')
  expect(page.text()).toContain('Начало')
  expect(page.text()).not.toContain('Прожарка прервана.')
  await vi.advanceTimersByTimeAsync(5 * 60_000)
  vi.useRealTimers()
  await settle()
  expect(page.text()).toContain('Прожарка прервана.')
  expect(page.get('.reading').text()).toBe('Начало')
})

it('writes what is ticked and not on HH yet, on the next visit as well, until somebody rolls it back', async () => {
  const first = await openPlan()
  await first.tick('Применить навыки').setValue(false)
  await first.field('Новый заголовок').setValue(' Мой ')
  let finish!: () => void
  // apply() runs inside finish, so onHh changes when the answer is released and not when the
  // request arrives. That leaves a gap in which the user can go on typing.
  special['/rewrite/apply'] = (call) => new Promise((resolve) => (finish = () => resolve(apply(call))))
  await first.press('Применить выбранное (3)')
  expect(first.bodies('/rewrite/apply')).toMatchObject([
    { sections: { title: 'Мой', about: 'Новое', experience: [null, { description: 'Новое место' }] } },
  ])
  // Typed while the first apply is under way. That request carried "Новое", so once it has
  // succeeded this section differs from HH again, and it alone makes up the (1) below; the skills
  // are still unticked.
  await first.field('Новый текст О себе').setValue('Ещё новее')
  finish()
  await settle()
  expect(first.page.text()).toContain('Готово!')

  delete special['/rewrite/apply']
  await first.press('Применить выбранное (1)')
  expect(first.page.text()).toContain('Правки применены')
  first.page.unmount()
  const { page, press, tick } = await openPage()
  await press('Применить')
  expect(page.text()).toContain('Правки применены')
  expect(tick('Применить навыки').element.checked).toBe(false)
  await tick('Применить навыки').setValue(true)
  expect(page.text()).toContain('Применить выбранное (1)')

  await press('История')
  // Imitates a rollback made elsewhere: HH is back at "Новое" while the page proposes "Ещё новее".
  // Going to the history tab and back makes the page compare again, so this section joins the
  // skills and the count goes from 1 to 2.
  onHh = { ...onHh, about: 'Новое' }
  await press('Прожарка')
  expect(page.text()).toContain('Применить выбранное (2)')
})

it('compares edits after an apply with what was applied', async () => {
  const { page, press, field, bodies } = await openPlan()
  await press('Применить выбранное (4)')
  // This is the title HH had at the start, but the apply has just replaced it with "Новый".
  // Compared with the old state it would be no change; compared with what was applied it is one,
  // and the button must offer it.
  await field('Новый заголовок').setValue('Старый')
  expect(page.get('[aria-label=Заголовок] del').text()).toContain('Новый')
  expect(page.get('[aria-label="О себе"]').text()).toContain('Уже на hh.ru')
  await press('Применить выбранное (1)')
  expect(bodies('/rewrite/apply').at(-1)).toMatchObject({ sections: { title: 'Старый' } })
  expect(onHh).toEqual({ ...PLAN, title: 'Старый', experience: [{ description: 'А' }, PLAN.experience?.[1]] })
})

it('compares with the resume that was chosen last, whatever arrives late', async () => {
  special['/resumes'] = () => ({
    ok: true,
    items: ['А', 'Б'].map((title) => ({ url: `${URL}${title}`, title: `Резюме ${title}` })),
  })
  const { page, press } = await openPage()
  await press('или вставить текст вручную')
  await page.get('textarea[placeholder^="Вставь"]').setValue('я'.repeat(50))
  await page
    .findAll('button')
    .find((button) => button.text() === 'Прожарить')
    ?.trigger('click')
  await settle()
  await press('Применить')
  const answers = new Map<unknown, (answer: object) => void>()
  // Holds the answers by resume, so that the test can release them in the opposite order to the
  // requests.
  special['/rewrite/preview/previous'] = ({ body }) =>
    new Promise((resolve) => answers.set((body as { resume_url: string }).resume_url, resolve))
  await press('Резюме А')
  await press('Изменить')
  await press('Резюме Б')
  answers.get(`${URL}Б`)?.({ ok: true, previous: ON_HH })
  await settle()
  // The late answer for the first resume has the proposed title already. If the page took it, the
  // title would no longer count as a change and the button would say 3 instead of 4.
  answers.get(`${URL}А`)?.({ ok: true, previous: { ...ON_HH, title: 'Новый' } })
  await settle()
  expect(page.text()).toContain('Применить выбранное (4)')
  expect(page.get('[aria-label=Заголовок] del').text()).toContain('Старый')
})

it('leaves an emptied section as it is on HH, and says so', async () => {
  const { page, field, tick, press } = await openPlan()
  // A lone space counts as empty. Such a section must not be sent, because apply() would write it
  // over the text on HH; it is unticked and can't be ticked, which leaves three changes.
  await field('Новый текст О себе').setValue(' ')
  expect(page.get('[aria-label="О себе"]').text()).toContain('на hh.ru останется прежний')
  expect(page.find('[aria-label="О себе"] del').exists()).toBe(false)
  expect([
    tick('Применить раздел О себе').element.checked,
    tick('Применить раздел О себе').element.disabled,
  ]).toEqual([false, true])
  await press('Применить выбранное (3)')
  expect(onHh.about).toBe('Старое')
})

// The first row names two of the four sections, so skills and experience remain and the count is
// 2. An empty list, or a name that is no section key, says nothing of a refusal, and everything
// counts as taken.
it.each([
  [['title', 'about'], 'Применено не всё.', 'Применить выбранное (2)'],
  [['title', 'skills', 'about', 'experience'], 'Готово!', 'Правки применены'],
  [[], 'Готово!', 'Правки применены'],
  [['Заголовок'], 'Готово!', 'Правки применены'],
])('tells what HH has taken, if it names %j', async (applied_sections, told, next) => {
  // This answer doesn't go through apply(), so onHh keeps the old texts. What the page tells can
  // come from the names in the reply alone.
  special['/rewrite/apply'] = () => ({ ok: true, applied_sections })
  const { page, press } = await openPlan()
  await press('Применить выбранное (4)')
  expect(page.text()).toContain(told)
  expect(page.text().includes('hh.ru не принял: Навыки, Опыт.')).toBe(next.startsWith('Применить'))
  expect(page.text()).toContain(next)
})

it('tells a failed apply alone, not beside the success before it', async () => {
  const { page, press, tick } = await openPlan()
  // One change is held back so that there is something left for the second apply, the one that
  // fails.
  await tick('Применить навыки').setValue(false)
  await press('Применить выбранное (3)')
  await tick('Применить навыки').setValue(true)
  special['/rewrite/apply'] = () => json({ detail: 'HH закрыт' }, 409)
  await press('Применить выбранное (1)')
  expect(page.text()).toContain('HH закрыт')
  expect(page.text()).not.toContain('Готово!')
  expect(page.text()).toContain('Откатить последнее изменение')
})

/**
 * Rejects with a TypeError, as fetch does when the network fails. Being a function, it makes the
 * rejection at the moment of the call; a promise rejected in advance could be reported as
 * unhandled.
 */
const lost = () => Promise.reject(new TypeError('Failed to fetch'))

// When the answer to an undo is lost, the undo status decides. The apply gave snapshot 5: if 5 can
// still be undone, nothing has happened and the button stays; if the status names 4, then 5 is
// gone and the undo must have worked. The last column says whether undoing is still offered.
it.each<[string, () => Answer, object | null, string, boolean]>([
  ['done', () => ({ ok: true }), null, 'Откат выполнен.', false],
  ['lost, and not done', lost, { can_undo: true, snapshot_id: 5 }, 'Нет связи с сервером.', true],
  ['lost, but done', lost, { can_undo: true, snapshot_id: 4 }, 'откат, похоже, прошёл', false],
  ['too late', () => json({ error: 'snapshot_mismatch' }, 409), null, 'уже откачено', false],
  ['already running', () => json({ error: 'undo_in_progress' }, 409), null, 'Откат уже выполняется', true],
])('an undo is %s', async (_, undo, status, text, isOffered) => {
  special['/resume/undo'] = undo
  special['/resume/undo/status'] = () => status ?? {}
  const { page, press, bodies } = await openPlan()
  await press('Применить выбранное')
  await press('Откатить последнее изменение')
  expect(bodies('/resume/undo')).toEqual([{ snapshot_id: 5 }])
  expect(page.text()).toContain(text)
  expect(page.text().includes('Откатить последнее изменение')).toBe(isOffered)
  // The two go together: as long as an undo is offered the edits stand as applied, and once they
  // are rolled back the page must offer them again.
  expect(page.text().includes('Правки применены')).toBe(isOffered)
})

it('finds edits on HH whose confirmation was lost, so that they can still be undone', async () => {
  const { page, press } = await openPlan()
  special['/rewrite/apply'] = lost
  await press('Применить выбранное')
  expect(page.text()).toContain('Нет связи с сервером.')
  expect(page.text()).not.toContain('Правки применены')
  // From here HH reports the proposed texts, as if the lost request had got through. The apply
  // still fails, so "Правки применены" can come only from comparing with HH, and the undo button
  // only from the status with snapshot 6.
  special['/rewrite/preview/previous'] = () => ({ ok: true, previous: { ...ON_HH, ...PLAN } })
  special['/resume/undo/status'] = () => ({ can_undo: true, snapshot_id: 6 })
  await press('Применить выбранное')
  expect(page.text()).toContain('Правки применены')
  expect(page.text()).toContain('Откатить последнее изменение')
})

it('puts no text of the AI over what the user has edited since', async () => {
  const { page, press, field } = await openPlan()
  let finish!: (plan: object) => void
  special['/rewrite/preview'] = () => new Promise((resolve) => (finish = resolve))
  await press('Пересоздать навыки')
  // The unfinished entry, with its comma and space, must stay as typed. Tidying the list while
  // somebody is writing would take away the separator before the next skill.
  await field('Новые навыки').setValue('Rust, ')
  finish({ ok: true, proposed: { skills: ['Java'] } })
  await settle()
  expect(field('Новые навыки').element.value).toBe('Rust, ')
  expect(page.text()).toContain('Твой текст остался.')
  await press('Пересоздать навыки')
  // Nothing was typed during this second request, so the new skills go in. The title is ignored,
  // because a rewrite of one section may not touch another.
  finish({ ok: true, proposed: { skills: ['Java'], title: 'Чужой' } })
  await settle()
  expect([field('Новые навыки').element.value, field('Новый заголовок').element.value]).toEqual([
    'Java',
    'Новый',
  ])
  await press('Вернуть как было')
  expect(field('Новые навыки').element.value).toBe('Rust')
})

it('lets go of a section that the AI doesn’t finish, and ignores it when it comes after all', async () => {
  const { page, press, field } = await openPlan()
  let finish!: (plan: object) => void
  special['/rewrite/preview'] = () => new Promise((resolve) => (finish = resolve))
  await press('Пересоздать навыки')
  // Applying is blocked while a section is being written anew; press() throws on the disabled
  // button.
  await expect(press('Применить выбранное')).rejects.toThrow()
  await press('Не ждать результат')
  // The next request overwrites finish, so the resolver of the abandoned one is put aside. Its
  // late answer must neither change the skills nor end the wait for the second request.
  const finishFirst = finish
  await press('Пересоздать навыки')
  finishFirst({ ok: true, proposed: { skills: ['Java'] } })
  await settle()
  expect(field('Новые навыки').element.value).toBe('Go')
  expect(page.text()).toContain('Пересоздаю навыки…')
  await press('Не ждать результат')
  await press('Применить выбранное (4)')
  expect(page.text()).toContain('Правки применены')
})

it('brings back the jobs, with their ticks, that the AI has written anew more than once', async () => {
  const { page, press, field, tick } = await openPlan()
  const job = 'Новое описание места работы №2'
  await field(job).setValue('Моё')
  await tick('Применить место работы №2').setValue(false)
  // Two rewrites in a row, then a single step back: it must lead to the user's "Моё" with the tick
  // off, not to "Раз". The user's version is therefore kept from before the first rewrite.
  for (const description of ['Раз', 'Два']) {
    special['/rewrite/preview'] = () => ({ ok: true, proposed: { experience: [null, { description }] } })
    await press('Пересоздать опыт')
    expect(field(job).element.value).toBe(description)
  }
  await press('Вернуть как было')
  expect([field(job).element.value, tick('Применить место работы №2').element.checked]).toEqual([
    'Моё',
    false,
  ])
  expect(page.text()).not.toContain('Вернуть как было')
})

it('asks before the user’s own texts are lost to another review', async () => {
  const { press, field, page } = await openPlan()
  await field('Новый заголовок').setValue('Мой')
  await press('Выбрать другое резюме')
  // Looks through the whole document, whereas press() sees only what is inside the mounted page.
  // The local name hides the answer() that serves the requests.
  const answer = (name: string) =>
    [...document.querySelectorAll('button')].find((button) => button.textContent.trim() === name)?.click()
  answer('Остаться')
  await settle()
  expect(field('Новый заголовок').element.value).toBe('Мой')
  await press('Выбрать другое резюме')
  answer('Продолжить без них')
  await settle()
  expect(page.text()).toContain('Какое резюме разобрать')
})

it('has each typed letter of an edit after the session has expired', async () => {
  const { field, page } = await openPlan()
  await field('Новый заголовок').setValue('Мой')
  notifyServerStateEvent('session-reset')
  page.unmount()
  const next = await openPage()
  await next.press('Применить')
  expect(next.field('Новый заголовок').element.value).toBe('Мой')
})

it('does not ask, here or before a sign-out, about own texts that HH has', async () => {
  const first = await openPlan()
  await first.field('Новый заголовок').setValue('Мой')
  first.page.unmount()
  expect(hasDrafts()).toBe(true)

  const { page, press, tick } = await openPage()
  await press('Применить')
  await tick('Применить навыки').setValue(false)
  await press('Применить выбранное (3)')
  // The skills now wait to be applied, but they are the AI's words. The only text of the user's
  // own, the title, is on HH already, so there is nothing to warn about.
  await tick('Применить навыки').setValue(true)
  expect(hasDrafts()).toBe(false)
  await press('Выбрать другое резюме')
  expect(page.text()).toContain('Какое резюме разобрать')
})

it('keeps an editor while it has the focus, though its text equals that on HH', async () => {
  const { page, field } = await openPlan()
  const title = field('Новый заголовок')
  title.element.focus()
  // The title now equals the one on HH, so it leaves the count, 4 to 3. Its editor must stay all
  // the same, or the field would vanish under the cursor in the middle of typing.
  await title.setValue('Старый')
  expect(page.text()).toContain('Применить выбранное (3)')
  expect(title.element.isConnected).toBe(true)
  // Installed before the blur, so that a timer started by it runs on the fake clock.
  vi.useFakeTimers()
  title.element.blur()
  await vi.advanceTimersByTimeAsync(500)
  vi.useRealTimers()
  expect(title.element.isConnected).toBe(false)
})

it('shows nothing of an HH account that is no longer active', async () => {
  const { page, press, bodies } = await openPlan()
  account = 4
  notifyServerStateEvent('hh-session-switched')
  await settle()
  expect(page.text()).not.toMatch(/Новый|Опыт силён|Резюме 3/)
  await press('Прожарить резюме')
  expect(bodies('/roast').at(-1)).toMatchObject({ resume_url: `${URL}4` })
})

it('reviews no resume of the HH account that was active before, and announces the new one once', async () => {
  // The settings now name the active account too, read at each request. This is how the page can
  // notice a switch that no event has announced.
  special['/settings'] = () => ({ ok: true, filters: {}, hh_session_id: account })
  const { page, press, bodies } = await openPage()
  account = 4
  // The first press finds that the account has changed, so it sends no review and shows the
  // resumes of account 4. The user has to press again, now knowing which resume it concerns.
  await press('Прожарить резюме')
  expect(bodies('/roast')).toEqual([])
  expect(page.text()).toContain('Резюме 4')
  await press('Прожарить резюме')
  expect(bodies('/roast')).toMatchObject([{ resume_url: `${URL}4` }])
  page.unmount()

  account = 5
  // Without this the next visit could start from the cached dashboard of the account before.
  dashboardQuery.clear()
  let switches = 0
  const stop = onServerStateEvent((event) => {
    if (event === 'hh-session-switched') switches++
  })
  await openPage()
  stop()
  expect(switches).toBe(1)
})

// The empty text lets the last review come back by itself. A typed text must win over it, and the
// chosen preset must win over the default that the server sends later.
it.each([
  ['the last review', '', 'Опыт силён', []],
  ['no review over a text that was typed meanwhile', 'Мой текст', 'Какое резюме разобрать', ['Дизайн']],
])('loads by itself when the connection is back: %s', async (_, typed, shown, presets) => {
  const { page: before } = await openPlan()
  before.unmount()
  notifyServerStateEvent('hh-session-switched')
  special['/dashboard'] = special['/settings'] = () => Promise.reject(new TypeError('Failed to fetch'))
  const { page, press } = await openPage()
  expect(page.text()).toContain('Не удалось загрузить данные аккаунта.')
  await press('Дизайн')
  await press('или вставить текст вручную')
  await page.get('textarea').setValue(typed)

  const served = ['it', 'design'].map((id) => ({ id, label: id === 'it' ? 'IT' : 'Дизайн' }))
  // Replacing the whole object also removes the two failing paths, so the account can be loaded
  // from here on.
  special = { '/roast/presets': () => ({ presets: served, default: 'it' }) }
  await reconnect()
  await settle()
  expect(page.text()).toContain(shown)
  expect(page.findAll('.chips [aria-pressed=true]').map((chip) => chip.text())).toEqual(presets)
})

it('undoes nothing after another HH account has become active on the website', async () => {
  special['/settings'] = () => ({ ok: true, filters: {}, hh_session_id: account })
  const { page, press, bodies } = await openPlan()
  await press('Применить выбранное')
  // No event is sent, so the page has to look before it acts. Undoing now would hit a resume of
  // the account that was not meant.
  account = 4
  await press('Откатить последнее изменение')
  expect(bodies('/resume/undo')).toEqual([])
  expect(page.text()).toContain('Резюме 4')
})

it('has the last review at once, unless another HH account has become active on the website', async () => {
  const first = await openPlan()
  first.page.unmount()
  special['/auth/me'] = special['/dashboard'] = () => HUNG
  const second = await openPage()
  expect(second.page.get('.reading').text()).toBe('Опыт силён')
  second.page.unmount()

  special = {}
  account = 4
  dashboardQuery.clear()
  const { page } = await openPage()
  expect(page.text()).toContain('Какое резюме разобрать')
})

it('can apply the edits after a switch to another HH account and back, though they were under way', async () => {
  // This request never ends. After the switch away and back the page must ask again, since waiting
  // for the old request would leave the edits unavailable for good.
  special['/rewrite/preview'] = () => new Promise(() => {})
  const first = await openPage()
  await first.press('Прожарить резюме')
  first.page.unmount()
  notifyServerStateEvent('hh-session-switched')
  notifyServerStateEvent('hh-session-switched')
  delete special['/rewrite/preview']
  const { page, press } = await openPage()
  await press('Применить')
  await press('Применить выбранное (4)')
  expect(page.text()).toContain('Правки применены')
})

it('reads a prompt that it could not read before it saves one, and keeps what was typed', async () => {
  special['/settings'] = () => json({}, 500)
  const { page, press, bodies } = await openPage()
  await press('Свой промпт')
  special['/settings'] = ({ method }) =>
    method === 'GET' ? { filters: {}, roast_prompt: 'Будь строже' } : { ok: true }
  // The stored prompt has never been read, so saving now could wipe it out unseen. The press reads
  // it and shows it instead; filter(Boolean) drops the requests without a body, and no write
  // remains.
  await press('Сохранить промпт')
  const prompt = page.get<HTMLTextAreaElement>('textarea[aria-label="Свой промпт"]')
  expect([prompt.element.value, bodies('/settings').filter(Boolean)]).toEqual(['Будь строже', []])

  await prompt.setValue('Будь добрее')
  // The save is refused while the server holds yet another text. The review must not run with a
  // prompt that was not saved, nor may the stored text replace the typed one.
  special['/settings'] = ({ method }) =>
    method === 'GET' ? { filters: {}, roast_prompt: 'Чужой' } : { ok: false }
  await press('Прожарить резюме')
  expect(page.text()).toContain('Не удалось сохранить свой промпт')
  expect(bodies('/roast')).toEqual([])
  expect(prompt.element.value).toBe('Будь добрее')
})

it('brings back a saved prompt that its user had not seen when they replaced it', async () => {
  special['/settings'] = () => json({}, 500)
  const { page, press } = await openPage()
  await press('Свой промпт')
  const prompt = page.get<HTMLTextAreaElement>('textarea[aria-label="Свой промпт"]')
  // Here the user types before the stored prompt has been read, so saving does replace it. The old
  // text is then offered back.
  await prompt.setValue('Будь добрее')
  special['/settings'] = ({ method }) =>
    method === 'GET' ? { filters: {}, roast_prompt: 'Будь строже' } : { ok: true }
  await press('Сохранить промпт')
  expect(prompt.element.value).toBe('Будь добрее')
  await press('Вернуть как было')
  expect(prompt.element.value).toBe('Будь строже')
})

it('reads once more who its user is when that has failed, before it reviews', async () => {
  special['/auth/me'] = () => json({}, 500)
  const { page, press, bodies } = await openPage()
  await press('Прожарить резюме')
  expect(page.text()).toContain('Не удалось подтвердить аккаунт.')
  expect(bodies('/roast')).toEqual([])
  delete special['/auth/me']
  await press('Прожарить резюме')
  expect(page.get('.reading').text()).toBe('Опыт силён')
})

it('reviews a pasted text once it is long enough, and says to which resume the edits go', async () => {
  const { page, press, bodies } = await openPage()
  await press('или вставить текст вручную')
  const text = page.get('textarea[placeholder^="Вставь"]')
  const start = () => page.findAll('button').find((button) => button.text() === 'Прожарить')
  // The counter shows 51 characters with the two spaces, but the limit applies to the trimmed
  // text, which has 49 and is too short.
  await text.setValue(`${'я'.repeat(49)}  `)
  expect(page.text()).toContain('51 символмин. 50')
  expect(start()?.attributes('disabled')).toBeDefined()
  await text.setValue('я'.repeat(50))
  await start()?.trigger('click')
  await settle()
  expect(bodies('/roast')).toMatchObject([{ resume_text: 'я'.repeat(50), resume_url: `${URL}3` }])
  await press('Применить')
  expect(page.text()).toContain('Предложения подготовлены по вставленному тексту.')
})

it('compares the edits with what the user has written on HH since their last visit', async () => {
  const first = await openPlan()
  expect(first.page.text()).toContain('Применить выбранное (4)')
  first.page.unmount()
  // HH now has the proposed title, so one of the four changes drops out and three remain.
  special['/rewrite/preview/previous'] = () => ({ ok: true, previous: { ...ON_HH, title: 'Новый' } })
  const { page, press } = await openPage()
  await press('Применить')
  expect(page.text()).toContain('Применить выбранное (3)')
})

it('gives back the part of a review that an error has ended', async () => {
  // An error event, unlike a lost connection, brings back the choice of a resume. The part that
  // had arrived is shown on request.
  special['/roast'] = () => stream(['{"text":"Опыт"}', '{"error":"Сбой"}'])
  const { page, press } = await openPage()
  await press('Прожарить резюме')
  expect(page.text()).toContain('Какое резюме разобрать')
  await press('Показать полученную часть')
  expect(page.get('.reading').text()).toBe('Опыт')
  expect(page.text()).toContain('Сбой Прожарка прервана.')
})

// A text pasted with no account known goes to the account found next, and one pasted for account 3
// survives a switch event or a session reset as long as 3 is active afterwards. Account 4 must not
// see it; undefined means that the field is not even open.
it.each([
  [null, 'hh-session-switched', 3, 'Мой текст'],
  [3, 'hh-session-switched', 3, 'Мой текст'],
  [3, 'hh-session-switched', 4, undefined],
  [3, 'session-reset', 3, 'Мой текст'],
] as const)(
  'after the HH account %s and a %s, the account %s finds the pasted text: %s',
  async (before, event, after, expected) => {
    const sessionOf = (id: number | null) => () => ({ hh_session: id && { id, is_valid: true } })
    special['/dashboard'] = sessionOf(before)
    const first = await openPage()
    await first.press('или вставить текст вручную')
    await first.page.get('textarea[placeholder^="Вставь"]').setValue('Мой текст')
    first.page.unmount()
    special['/dashboard'] = sessionOf(after)
    notifyServerStateEvent(event)
    const { page } = await openPage()
    const field = page.find<HTMLTextAreaElement>('textarea[placeholder^="Вставь"]')
    expect(field.exists() ? field.element.value : undefined).toBe(expected)
  },
)

it('keeps a pasted text for its HH account while another one is active', async () => {
  const { page, press } = await openPage()
  // Looks the field up at each call, because a switch of accounts may have rendered a new element.
  const field = () => page.find<HTMLTextAreaElement>('textarea[placeholder^="Вставь"]').element.value
  const switchTo = async (next: number) => {
    account = next
    notifyServerStateEvent('hh-session-switched')
    await settle()
  }
  await press('или вставить текст вручную')
  await page.get('textarea[placeholder^="Вставь"]').setValue('Мой текст')
  await switchTo(4)
  expect(field()).toBe('')
  await switchTo(3)
  expect(field()).toBe('Мой текст')
})

it('keeps a text that was pasted before it was known for which HH account', async () => {
  special['/dashboard'] = () => HUNG
  const { page, press } = await openPage()
  await press('или вставить текст вручную')
  const field = page.get<HTMLTextAreaElement>('textarea[placeholder^="Вставь"]')
  await field.setValue('Мой текст')
  delete special['/dashboard']
  notifyServerStateEvent('hh-session-switched')
  await settle()
  expect(field.element.value).toBe('Мой текст')
})

// Either the extension, in any case, or the type is enough to pass for a PDF; the third file has
// neither. The fourth is one byte over 9 MiB.
it.each([
  ['cv.PDF', '', 10, ''],
  ['cv', 'application/pdf', 10, ''],
  ['cv.docx', 'application/msword', 10, 'Нужен файл PDF.'],
  ['cv.pdf', 'application/pdf', 9 * 1024 * 1024 + 1, 'Файл слишком большой'],
])('takes the file %s of the type "%s" with %d bytes, or says: %s', async (name, type, size, problem) => {
  // The first event carries the text taken from the file, and the review follows in the same
  // stream. The request for edits must then send this text as resume_text.
  special['/roast/upload'] = () => stream([`{"source":{"kind":"pdf","text":"${'я'.repeat(50)}"}}`, ...REVIEW])
  const { page, bodies } = await openPage()
  const input = page.get<HTMLInputElement>('input[type=file]')
  const file = new File(['x'], name, { type })
  // The size is overridden to spare the test a file of many megabytes. The file list needs the
  // same treatment, as an input takes nothing but a real FileList by assignment.
  Object.defineProperty(file, 'size', { value: size })
  Object.defineProperty(input.element, 'files', { value: [file] })
  await input.trigger('change')
  await settle()
  expect(page.text()).toContain(problem || 'Опыт силён')
  expect(bodies('/rewrite/preview')).toMatchObject(problem ? [] : [{ resume_text: 'я'.repeat(50) }])
})
