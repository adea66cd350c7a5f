/*
 * Mounts the AI settings page against a fake service and checks which choices of letter and resume
 * are saved, refused or kept as a draft. A test sets stored settings through `openPage`, presses
 * buttons by their visible text, and then reads the last write from the recorded calls with
 * `sent`. The tests share `answers` and `calls`, which are set up anew before each one. An entry
 * in `answers` can be replaced while a page is open, and the next request gets the new one.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import type { UserSettings } from '@shared/api'
import { resetServerQueries } from '@shared/lib/serverQuery'
import { notifyServerStateEvent } from '@shared/lib/serverStateBus'
import { fakeService, type RecordedCall } from '../../../test/ui/fakeService'
import AccountAi from './AccountAi.vue'

/**
 * The title is the bare id, so `press('2')` chooses the resume whose address is `resume(2).url`.
 */
const resume = (id: number) => ({ title: String(id), url: `https://hh.ru/resume/${id}` })

/**
 * Keyed by method and path without `/api`, as in `GET /settings`. A promise as the value keeps the
 * request open until the test resolves it.
 */
let answers: Record<string, object | Promise<object>>
let calls: RecordedCall[]

beforeEach(() => {
  resetServerQueries()
  answers = {
    'GET /resumes': { ok: true, items: [1, 2].map(resume) },
    'GET /settings/llm-provider': { configured: false },
  }
  // The lookup runs at the time of each request, so tests may change `answers` after the page is
  // mounted. A request without an entry succeeds with `{ ok: true }`, which is how saving works
  // without being set up.
  calls = fakeService(({ method, path }) => answers[`${method} ${path.replace('/api', '')}`] ?? { ok: true })
})
/**
 * Reads are left out because settings are loaded and saved under the same path. The result is
 * undefined when nothing was written, which tests use to show that no save took place.
 */
const sent = (path: string) =>
  calls.filter((call) => call.path === `/api${path}` && call.method !== 'GET').at(-1)?.body

/**
 * The given settings are spread last, so they win over the defaults. The answer has to be in place
 * before the mount, because the page is opened and flushed here.
 */
async function openPage(settings: Partial<UserSettings>) {
  answers['GET /settings'] = { filters: {}, hh_session_id: 7, cover_letter_prompt: 'Кратко', ...settings }
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:page(.*)', component: { render: () => null } }],
  })
  // The page is mounted directly and not through a route, so a navigation doesn't unmount it. It
  // is attached to the document because an element outside it can't take the focus that some tests
  // check.
  const page = mount(AccountAi, { attachTo: document.body, global: { plugins: [router] } })
  await flushPromises()
  const find = (name: string) => page.findAll('button').findLast((button) => button.text() === name)
  return {
    page,
    router,
    find,
    async press(...names: string[]) {
      // Promises are flushed after each click, so that the next name is looked up among the
      // buttons which that click has led to.
      for (const name of names) {
        await find(name)?.trigger('click')
        await flushPromises()
      }
    },
  }
}

/** Keeps the AI writing until the returned function is called. */
function holdLetter() {
  // A promise runs its executor at once, so `finish` is set before the function below can be
  // called.
  let finish: (answer: object) => void
  answers['POST /cover-letter-prompt/fixed'] = new Promise<object>((resolve) => (finish = resolve))
  return async (letter: string) => {
    // The request may go out some steps after the click, so it is awaited before it is answered.
    // An earlier request to the same path would satisfy this too, so a test that made one has to
    // empty `calls` first.
    await vi.waitFor(() => expect(sent('/cover-letter-prompt/fixed')).toBeDefined())
    finish({ ok: true, letter })
    await flushPromises()
  }
}

/**
 * With letters on, null stands for letters by the AI and a text for an own letter. `OFF` still
 * carries a text, which shows that switching letters off need not erase what is stored.
 */
const OWN = { use_cover_letter: true, fixed_cover_letter: 'Здравствуйте' }
const AI = { use_cover_letter: true, fixed_cover_letter: null }
const OFF = { use_cover_letter: false, fixed_cover_letter: 'Здравствуйте' }

// Choosing AI or no letters sends an empty text for the own letter, not null. A null in the last
// column means that nothing may be sent at all.
it.each([
  ['own to AI', OWN, ['AI'], { use_cover_letter: true, fixed_cover_letter: '' }],
  ['own to none', OWN, ['Без писем'], { use_cover_letter: false, fixed_cover_letter: '' }],
  ['none to the letter that is still stored', OFF, ['Своё'], OWN],
  ['AI to an empty letter, which is refused', AI, ['Своё'], null],
])('saves the choice of letters: %s', async (_name, stored, choices, body) => {
  const { press, page } = await openPage(stored)
  await press(...choices, 'Сохранить')
  if (!body) {
    expect(page.get('[role=alert]').text()).toContain('Введи текст сопроводительного письма')
    expect(document.activeElement).toBe(page.get('textarea').element)
  }
  // Nothing else: it may have been changed in another window.
  expect(sent('/settings')).toEqual(body ?? undefined)
})

// Leaving the own letter for another choice empties the field, and coming back doesn't refill it.
// The stored text returns with the button for undoing.
it('an own letter can be brought back after a look at the other choices', async () => {
  const { page, press } = await openPage(OWN)
  await press('AI', 'Без писем', 'Своё')
  expect(page.get('textarea').element.value).toBe('')
  await press('Вернуть как было')
  expect(page.get('textarea').element.value).toBe('Здравствуйте')
})

it('an own letter outlives an expired session, and undoes nothing that was chosen since', async () => {
  const first = await openPage(AI)
  await first.press('Своё')
  await first.page.get('textarea').setValue('Здравствуйте')
  notifyServerStateEvent('session-reset')
  first.page.unmount()
  // The second visit finds a resume selected that the first did not have. The save must hold the
  // drafted letter alone: a resume field in it would overwrite the newer choice.
  const { press } = await openPage({ ...AI, selected_resume_url: resume(2).url })
  await press('Сохранить')
  expect(sent('/settings')).toEqual(OWN)
})

it('asks before a choice is lost, but not about a letter that was never written', async () => {
  const { press, page, router } = await openPage(AI)
  await press('Своё')
  await router.push('/replies')
  expect(router.currentRoute.value.path).toBe('/replies')
  await press('2')
  // The navigation waits for the user's answer in the dialog, so awaiting it here would never end.
  // The earlier one could be awaited, as an empty own letter doesn't count as a change.
  void router.push('/account/ai')
  await flushPromises()
  expect(document.querySelector('[role=alertdialog]')).not.toBeNull()
  page.unmount()
})

it('the refusal of an empty letter is gone once there is one', async () => {
  const { press, page } = await openPage(AI)
  await press('Своё', 'Сохранить')
  await page.get('textarea').setValue('Здравствуйте')
  expect(page.find('[role=alert]').exists()).toBe(false)
})

it('a resume goes to no other HH account: the page shows those of the active one, and keeps the rest', async () => {
  const { page, press } = await openPage(AI)
  await press('2', 'Без писем')
  // The active account changes from 7 to 8 behind the open page. The first save finds this out and
  // sends nothing; the second sends the choice of letters without the resume, which belonged to
  // account 7.
  answers['GET /settings'] = { filters: {}, hh_session_id: 8 }
  // The only one: the picker chooses it by itself.
  answers['GET /resumes'] = { ok: true, items: [resume(3)] }
  await press('Сохранить')
  expect(sent('/settings')).toBeUndefined()
  expect(page.get('[role=alert]').text()).toContain('другой аккаунт HH')
  await press('Сохранить')
  expect(sent('/settings')).toMatchObject({ use_cover_letter: false })
  expect(sent('/settings')).not.toHaveProperty('selected_resume_url')
})

it('a chosen resume is saved for the account whose resumes are shown', async () => {
  const { press } = await openPage(AI)
  await press('2', 'Сохранить')
  // The id 7 comes from the settings that `openPage` answers with, and goes along so that the save
  // names the account it was meant for.
  expect(sent('/settings')).toMatchObject({ selected_resume_url: resume(2).url, expected_hh_session_id: 7 })
})

it('the AI writes the own letter, which cannot be edited meanwhile; a failure keeps the text and has words', async () => {
  const { page, press } = await openPage(OWN)
  const letter = () => page.get('textarea').element
  answers['POST /cover-letter-prompt/fixed'] = { ok: false, error: 'operation_in_progress' }
  await press('Сгенерировать из резюме')
  await vi.waitFor(() =>
    expect(page.get('[role=alert]').text()).toContain('Предыдущий запрос ещё выполняется'),
  )
  // Emptied in place, since the fake service goes on recording into this same array. Otherwise
  // `holdLetter` would take the failed request above for the new one and answer too early.
  calls.length = 0
  expect(letter().value).toBe('Здравствуйте')

  const finish = holdLetter()
  await press('Сгенерировать из резюме')
  expect([letter().readOnly, page.find('[role=alert]').exists()]).toEqual([true, false])
  await finish('Новое')
  expect([letter().readOnly, letter().value]).toEqual([false, 'Новое'])
  await press('Вернуть как было')
  expect([letter().value, document.activeElement]).toEqual(['Здравствуйте', letter()])
  await page.get('textarea').setValue('Новое')
  await press('Сохранить')
  expect(sent('/settings')).toMatchObject({ fixed_cover_letter: 'Новое' })
})

it('a written letter that comes after the user has chosen AI letters is dropped', async () => {
  const { press, find } = await openPage(OWN)
  const finish = holdLetter()
  // AI is chosen while the letter is still being written. The late text must not switch the choice
  // back to an own letter.
  await press('Сгенерировать из резюме', 'AI')
  await finish('Новое')
  expect(find('AI')?.attributes('aria-pressed')).toBe('true')
})
