/*
 * Drives the page that audits a LinkedIn profile, collects new texts for its sections and writes
 * the confirmed ones back, and checks two text helpers beside it. `openAudit` fakes both sides:
 * the service that audits and writes texts, and the functions that read and change the profile.
 * `openRewrites` goes on from there until the new texts are shown as cards. Tests then confirm
 * cards, let a write fail or lose its answer, and look at the messages, the requests and what a
 * page opened later still holds.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { normalizeSkills } from '@shared/components/linkedinProfile/audit/sectionLimits'
import { WAITING_PAGES } from '@shared/components/linkedinProfile/useWaitingState'
import { useToastState } from '@shared/composables/useToast'
import { type LinkedInProfileSections, profileTextFromSections } from '@shared/lib/linkedinProfileText'
import {
  LINKEDIN_PROFILE_APPLIER,
  LINKEDIN_PROFILE_SECTIONS,
  type LinkedInProfileApplyRequest,
  type ProfileApplyAnswer,
} from '@shared/lib/profileTools'
import { notifyServerStateEvent } from '@shared/lib/serverStateBus'
import { fakeService, json, type RecordedCall } from '../../../test/ui/fakeService'
import LinkedInAudit from './LinkedInAudit.vue'

/**
 * The first headline, with 250 characters, is passed over for the second with 200. The only text
 * for `about` is one character above the limit of 2,600. The skills name SQL twice, so two of the
 * three remain.
 */
const VARIANTS: Record<string, string[]> = {
  headline: ['а'.repeat(250), 'б'.repeat(200), 'в'.repeat(210)],
  about: ['г'.repeat(2601)],
  experience: ['Отчёты'],
  skills: ['SQL', 'sql', 'Python'],
}
const audited = (score: number) => ({ ok: true, audit: { score, headline: { suggested: 'Аналитик' } } })

/** Opens the page with an audited profile. `answers` replaces answers of the service, by path. */
async function openAudit(answers: Record<string, (call: RecordedCall) => Response | object> = {}) {
  const profile: LinkedInProfileSections = { name: 'Анна', headline: 'Аналитик', skills: ['Excel'] }
  // A handler in `answers` comes first. Otherwise the audit gives a score of 62, and a request for
  // content gets the variants of the section that it names.
  const calls = fakeService(
    (call) =>
      answers[call.path]?.(call) ??
      (call.path === '/api/linkedin-audit'
        ? audited(62)
        : { ok: true, variants: VARIANTS[(call.body as { section: string }).section] }),
  )
  // Hands out a copy, so what was read earlier doesn't change with `profile`, while the next read
  // sees what a test has altered in it.
  const read = vi.fn(() => Promise.resolve({ ok: true, sections: { ...profile } }))
  // Reports everything as written. `slice(1)` relies on `confirmed` being the first key: a request
  // with `confirmed`, `headline` and `skills` gives the last two.
  const apply = vi.fn((request: LinkedInProfileApplyRequest): Promise<ProfileApplyAnswer> =>
    Promise.resolve({ ok: true, applied: Object.keys(request).slice(1) }),
  )
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:page(.*)', component: { render: () => null } }],
  })
  // One map for all pages that `open` mounts in a test, so a second page can find what the first
  // one left waiting.
  const provide = {
    [LINKEDIN_PROFILE_SECTIONS]: read,
    [LINKEDIN_PROFILE_APPLIER]: apply,
    [WAITING_PAGES]: new Map(),
  }
  const open = () => mount(LinkedInAudit, { global: { plugins: [router], provide } })
  const page = open()
  const button = (name: string) => page.findAll('button').find((each) => each.text() === name)!
  // Presses the buttons in turn. While one isn't there, `trigger` on undefined throws and
  // `vi.waitFor` tries again.
  async function press(...names: string[]) {
    for (const name of names) {
      // An audit's request is sent a little later than the click.
      await vi.waitFor(() => button(name).trigger('click'))
      await flushPromises()
    }
  }
  // Despite the assertion the result is undefined when there is no such card, and tests use that
  // to check that a card is gone.
  const card = (title: string) => page.findAll('article').find((each) => each.get('h3').text() === title)!
  const box = (title: string) => card(title).get<HTMLInputElement>('input')
  await press('Собрать с моего профиля', 'Проанализировать')
  return { page, calls, profile, read, apply, button, press, card, box, open }
}

/** The same with new texts for all sections. */
async function openRewrites(answers?: Parameters<typeof openAudit>[0]) {
  // Skips the four questions about the profile, so the texts are made without any answers of the
  // user.
  const audit = await openAudit(answers)
  await audit.press('Исправить автоматически', ...Array<string>(4).fill('Пропустить'), 'Собрать улучшения')
  return audit
}

const toasts = () => useToastState().toasts.value.map(({ message }) => message)

it('makes one text of a profile, unless it holds nothing but a name', () => {
  const skills = [' SQL ', '', 'Python']
  expect(profileTextFromSections({ name: ' Анна ', headline: 'Аналитик', skills })).toBe(
    'Анна\n\nАналитик\n\nSkills / Навыки: SQL, Python',
  )
  // A name alone, with a blank text and an empty skill beside it, is nothing to audit, so the
  // result is empty.
  expect(profileTextFromSections({ name: 'Анна', about: ' ', skills: [''] })).toBe('')
})

it('keeps the first 20 skills that LinkedIn can take, each once', () => {
  const many = Array.from({ length: 25 }, (_, number) => `Навык ${number}`)
  // The second spelling of SQL, the empty entries and the skill of 101 letters drop out. The 100
  // emoji stay although they take 200 UTF-16 units, so characters are counted. These two and 18 of
  // the numbered skills make 20.
  expect(normalizeSkills([' SQL', 'sql', '', null, 'я'.repeat(101), '😀'.repeat(100), ...many])).toEqual([
    'SQL',
    '😀'.repeat(100),
    ...many.slice(0, 18),
  ])
})

it('offers texts that fit, and confirms none that is too long', async () => {
  const { card, box } = await openRewrites()
  expect(card('Хедлайн').text()).toContain('б'.repeat(200))
  expect(card('О себе').text()).toContain('Тут 2\u00A0601 символ, а LinkedIn принимает до 2\u00A0600')
  expect(box('О себе').element.disabled).toBe(true)
})

it('a section that fails stops the others, which can be asked for later', async () => {
  let fails = true
  const { page, press, calls, card } = await openRewrites({
    '/api/linkedin-content': ({ body }) => {
      const { section } = body as { section: string }
      return section === 'about' && fails ? { ok: false } : { ok: true, variants: VARIANTS[section] }
    },
  })
  // The headline has arrived and `about` has failed, so the two sections after it weren't
  // requested and are listed as open, too.
  expect(page.text()).toContain('Новых текстов ещё нет: О себе, Последняя позиция, Навыки.')
  fails = false
  await press('Дописать')
  await vi.waitFor(() => expect(card('Навыки').text()).toContain('SQL, Python'))
  // Leaves out the first request, which is the audit. `about` appears twice because it is tried
  // again, whereas the finished headline isn't.
  const asked = calls.slice(1).map(({ body }) => (body as { section: string }).section)
  expect(asked).toEqual(['headline', 'about', 'about', 'experience', 'skills'])
})

it('a confirmation lapses with the text and with the answers that it was given for; the texts come back with the answers', async () => {
  const { page, button, press, card, box } = await openRewrites()
  await box('Хедлайн').setValue(true)
  expect(button('Применить подтверждённые поля').element.disabled).toBe(false)
  // Goes to another variant and back. The confirmed text is shown again, but the confirmation must
  // be given anew.
  await press('Вариант 3', 'Вариант 2')
  expect(box('Хедлайн').element.checked).toBe(false)
  expect(button('Применить подтверждённые поля').element.disabled).toBe(true)

  // Blanks count as no answer, so the texts made without answers still fit and their card stays.
  await page.get('textarea').setValue('  ')
  expect(card('Хедлайн')).toBeDefined()
  await box('Хедлайн').setValue(true)
  await page.get('textarea').setValue('Веду аналитику')
  expect(card('Хедлайн')).toBeUndefined()
  // With the answer gone, the earlier texts fit again and return, though without their
  // confirmation.
  await page.get('textarea').setValue('')
  expect(box('Хедлайн').element.checked).toBe(false)
})

it('says what was written and what wasn’t, and repeats only the rest', async () => {
  const { page, press, card, box, apply } = await openRewrites()
  await box('Хедлайн').setValue(true)
  await box('Навыки').setValue(true)
  // A partial write. `photo` wasn't requested and must not appear in the message, which names the
  // headline as written and the skills as left.
  apply.mockResolvedValueOnce({ ok: false, applied: ['headline', 'photo'], error: 'run_active' })
  await press('Применить подтверждённые поля')
  expect(page.get('[role=alert]').text()).toBe(
    'Записали в LinkedIn: Хедлайн. Не записали: Навыки. Идёт запуск откликов — дождись завершения и попробуй снова.',
  )
  expect(card('Хедлайн').text()).toContain('Уже записано в LinkedIn.')
  expect(box('Хедлайн').element.checked).toBe(false)
  expect(page.text()).toContain('62/100')

  await press('Применить подтверждённые поля')
  // The second request leaves out the headline, as writing it again would repeat a change that was
  // already made.
  expect(apply.mock.calls).toEqual([
    [{ confirmed: true, headline: 'б'.repeat(200), skills: ['SQL', 'Python'] }],
    [{ confirmed: true, skills: ['SQL', 'Python'] }],
  ])
})

it('after a write the profile is read and audited again', async () => {
  let score = 62
  const { page, press, box, profile, calls } = await openRewrites({
    '/api/linkedin-audit': () => audited(score),
  })
  await box('Хедлайн').setValue(true)
  // Changed before the write, so the read that follows it finds the new headline and the second
  // audit gets it in its text.
  profile.headline = 'Ведущий аналитик'
  score = 71
  await press('Применить подтверждённые поля')
  await vi.waitFor(() => expect(page.text()).toContain('Повторный аудит: 62 → 71 (+9)'))
  expect(calls.at(-1)?.body).toMatchObject({ profile_text: expect.stringContaining('Ведущий аналитик') })
  expect(page.find('article').exists()).toBe(false)
})

it('reads the profile to learn what became of a write whose answer was lost', async () => {
  const { page, press, card, box, profile, apply } = await openRewrites()
  for (const title of ['Хедлайн', 'Последняя позиция', 'Навыки']) await box(title).setValue(true)
  // The headline reaches the profile, but the answer is lost. Reading again shows the new headline
  // and the old skills. The profile holds no last position at all, so the outcome for that one
  // stays unknown.
  apply.mockImplementationOnce(({ headline }) => {
    Object.assign(profile, { headline })
    return Promise.resolve({ ok: false, error: 'network' })
  })
  await press('Применить подтверждённые поля')
  expect(page.get('[role=alert]').text()).toMatch(
    /^Записали в LinkedIn: Хедлайн. Не записали: Навыки. .* Неизвестно, записалось ли: Последняя позиция./,
  )
  expect(card('Хедлайн').text()).toContain('Уже записано в LinkedIn.')
})

it.each([
  ['can’t be read', undefined, 'Поля применены, но повторно прочитать профиль не удалось.'],
  ['isn’t audited', () => ({ ok: false }), 'Поля применены, но повторный аудит не выполнен.'],
  ['gets no answer', () => json({}, 500), 'Поля применены, но обновить результат аудита не удалось.'],
])('a written profile that %s is no failed write', async (_, audit, text) => {
  // Can be exchanged later, because the first audit has to succeed before there is anything to
  // write.
  let answer: () => Response | object = () => audited(62)
  const { page, press, box, read } = await openRewrites({ '/api/linkedin-audit': () => answer() })
  await box('Хедлайн').setValue(true)
  // The row without an audit answer lets the next read fail instead, so the new audit isn't
  // reached.
  if (audit) answer = audit
  else read.mockResolvedValueOnce({ ok: false } as never)
  await press('Применить подтверждённые поля')
  await vi.waitFor(() => expect(page.get('[role=alert]').text()).toContain(text))
  // The write itself succeeded and is reported as such, beside the message about the failed
  // refresh.
  expect(toasts()).toContain('Профиль обновлён: Хедлайн')
})

it('tells the outcome of a write also after the page was left', async () => {
  const { page, press, box, apply } = await openRewrites()
  await box('Хедлайн').setValue(true)
  let finish: (answer: ProfileApplyAnswer) => void = () => {}
  apply.mockReturnValueOnce(new Promise((resolve) => (finish = resolve)))
  await press('Применить подтверждённые поля')
  page.unmount()
  finish({ ok: true, applied: ['headline'] })
  await flushPromises()
  expect(toasts()).toContain('Профиль обновлён: Хедлайн')
})

// The last column tells whether the confirmations are still set on a page opened later. They are
// kept when the user has to leave to remove the obstacle, but not after a network error.
it.each([
  ['waits for a user who has to sign in to LinkedIn on another page', 'auth_required', true],
  ['waits for a user who has to end a run there', 'run_active', true],
  ['ends with the page otherwise', 'network', false],
])('the new profile %s', async (_, error, waits) => {
  const { page, press, box, apply, open } = await openRewrites()
  await box('Хедлайн').setValue(true)
  apply.mockResolvedValueOnce({ ok: false, error })
  await press('Применить подтверждённые поля')
  page.unmount()
  const again = open()
  expect(again.findAll<HTMLInputElement>('article input').some(({ element }) => element.checked)).toBe(waits)
  expect(again.find('[role=alert]').exists()).toBe(false)
})

it('an audit that was refused leaves the text, with the reason', async () => {
  // The answer claims success but holds no audit, which the page has to treat like a failure.
  const { page, button } = await openAudit({ '/api/linkedin-audit': () => ({ ok: true }) })
  await vi.waitFor(() => expect(page.text()).toContain('AI не справился с ответом.'))
  expect(page.get('textarea').element.value).toContain('Аналитик')
  expect(button('Проанализировать').element.disabled).toBe(false)
})

it('asks before a profile is lost that the user has typed, but not one that can be read again', async () => {
  const { page, press } = await openAudit()
  await press('Проверить ещё раз')
  const { $router: router } = page.vm
  // Passes without a question, since this text was read from LinkedIn and can be read again.
  await router.push('/elsewhere')
  await page.get('textarea').setValue('Веду аналитику')
  // Not awaited, because the navigation stays pending until the user answers the dialog.
  void router.push('/')
  await flushPromises()
  expect(document.body.textContent).toContain('Введённый текст профиля пропадёт.')
  expect(router.currentRoute.value.path).toBe('/elsewhere')
})

it('brings back a typed profile that the one on LinkedIn has replaced', async () => {
  const { page, press } = await openAudit()
  await press('Проверить ещё раз')
  const text = () => page.get('textarea').element.value
  const read = text()
  await page.get('textarea').setValue('Веду аналитику')
  // Reads the profile twice. What is brought back afterwards must be the typed text, not the
  // result of an earlier read.
  await press('Собрать с моего профиля', 'Собрать с моего профиля')
  expect(text()).toBe(read)
  await press('Вернуть как было')
  expect(text()).toBe('Веду аналитику')
})

it('keeps answers and new texts when the session expires, also while their user signs in to LinkedIn', async () => {
  const { page, press, card, box, apply, open } = await openRewrites()
  await page.get('textarea').setValue(' ')
  await box('Хедлайн').setValue(true)
  apply.mockResolvedValueOnce({ ok: false, error: 'auth_required' })
  await press('Применить подтверждённые поля')
  expect(card('Хедлайн')).toBeDefined()
  page.unmount()
  notifyServerStateEvent('session-reset')
  const next = open()
  await flushPromises()
  expect(next.text()).toContain('б'.repeat(200))
  // The texts survive the expired session, but the confirmations don't, so nothing can be written
  // before the user has confirmed it again.
  expect(next.findAll<HTMLInputElement>('article input').some(({ element }) => element.checked)).toBe(false)
})
