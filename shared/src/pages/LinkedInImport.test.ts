import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import type { LinkedInProfileDraft } from '@shared/api'
import { experienceBlock } from '@shared/components/linkedinProfile/import/profileBlocks'
import { useToastState } from '@shared/composables/useToast'
import type { LinkedInProfileSections } from '@shared/lib/linkedinProfileText'
import {
  HH_RESUME_PULLER,
  LINKEDIN_ENTRIES_ADDER,
  LINKEDIN_PROFILE_APPLIER,
  LINKEDIN_PROFILE_SECTIONS,
  type LinkedInProfileAddRequest,
  type LinkedInProfileAddResult,
  type LinkedInProfileApplyRequest,
  type ProfileApplyAnswer,
  type ProfileSectionsAnswer,
} from '@shared/lib/profileTools'
import { fakeService, type RecordedCall } from '../../../test/ui/fakeService'
import LinkedInImport from './LinkedInImport.vue'

const job = (title: string) => ({
  title,
  company: '',
  period: '2020',
  location: '',
  description: `${title}!`,
})
const DRAFT: LinkedInProfileDraft = {
  headline: 'Analyst',
  about: 'I count',
  experience: [job('Lead'), job('Junior')],
  skills: ['SQL'],
  education: [],
  languages: [{ name: 'Russian', level: '' }],
}

interface Setting {
  query?: string
  before?: LinkedInProfileSections
  answer?: (call: RecordedCall) => object | Promise<object>
}

async function openPage({ query = '', before = { headline: 'Аналитик', about: 'О' }, answer }: Setting = {}) {
  const calls = fakeService(answer ?? (() => ({ ok: true, profile: DRAFT, source: 'text' })))
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:page(.*)', component: { render: () => null } }],
  })
  await router.push(`/linkedin-import${query}`)
  const pull = vi.fn(() => Promise.resolve({ ok: true, text: 'Резюме' }))
  const read = vi.fn<() => Promise<ProfileSectionsAnswer>>(() =>
    Promise.resolve({ ok: true, sections: before }),
  )
  const apply = vi.fn((request: LinkedInProfileApplyRequest): Promise<ProfileApplyAnswer> =>
    Promise.resolve({ ok: true, applied: Object.keys(request).slice(1) }),
  )
  const add = vi.fn<(request: LinkedInProfileAddRequest) => Promise<LinkedInProfileAddResult>>(() =>
    Promise.resolve({ ok: true }),
  )
  const page = mount(LinkedInImport, {
    global: {
      plugins: [router],
      provide: {
        [HH_RESUME_PULLER]: pull,
        [LINKEDIN_PROFILE_SECTIONS]: read,
        [LINKEDIN_PROFILE_APPLIER]: apply,
        [LINKEDIN_ENTRIES_ADDER]: add,
      },
    },
  })
  const button = (name: string) => page.findAll('button').find((each) => each.text() === name)
  /** Waits until the page has nothing under way. */
  const settle = () =>
    vi.waitFor(async () => {
      await flushPromises()
      expect(page.find('[aria-busy]').exists()).toBe(false)
    })
  async function press(...names: string[]) {
    for (const name of names) {
      await button(name)!.trigger('click')
      await settle()
    }
  }
  const box = (title: string) =>
    page
      .findAll('article')
      .find((card) => card.get('h3').text() === title)!
      .get('input')
  return { page, router, calls, pull, read, apply, add, button, press, settle, box }
}

const toasts = () => useToastState().toasts.value.map(({ message }) => message)
const isPressed = (page: Awaited<ReturnType<typeof openPage>>, name: string) =>
  page.button(name)!.attributes('aria-pressed') === 'true'

it('writes a draft once in each language, and again only when asked', async () => {
  const page = await openPage()
  await page.press('Собрать черновик профиля', 'Русский', 'English', 'Русский')
  expect(page.calls.map(({ body }) => body)).toEqual([
    { resume_text: 'Резюме', lang: 'en', model: null },
    { resume_text: 'Резюме', lang: 'ru', model: null },
  ])
  await page.press('Собрать заново', 'English')
  expect(page.calls).toHaveLength(4)
})

it('a refused language leaves the draft in the other one', async () => {
  const answer = ({ body }: RecordedCall) =>
    (body as { lang: string }).lang === 'en' ? { ok: true, profile: DRAFT } : { ok: false, error: 'new_code' }
  const page = await openPage({ answer })
  await page.press('Собрать черновик профиля', 'Русский')
  expect(isPressed(page, 'English')).toBe(true)
  expect(page.page.get('[role=alert]').text()).toContain('AI не справился с разбором резюме.')
  expect(page.page.text()).toContain('I count')
})

it.each([
  '?builder_run=007',
  '?builder_run',
  '?builder_run=9007199254740993',
  '?builder_run=1&builder_run=2',
])('sends nothing for %s', async (query) => {
  const { page, calls, press } = await openPage({ query })
  await press('Собрать черновик профиля')
  expect(page.get('[role=alert]').text()).toContain('Черновик не найден.')
  expect(page.get('a').attributes('href')).toBe('/resume-builder?target=linkedin')
  expect(calls).toEqual([])
})

it('all jobs of a builder’s draft are entries, and a late draft of another source is dropped', async () => {
  let finish: (answer: object) => void = () => {}
  const answers = [
    { ok: true, profile: DRAFT, source: 'builder' },
    new Promise<object>((done) => (finish = done)),
  ]
  const { page, calls, pull, add, router, button, press, settle } = await openPage({
    query: '?builder_run=42',
    answer: () => answers.shift()!,
  })
  await press('Собрать черновик профиля')
  expect(calls[0]?.body).toEqual({ builder_run_id: 42, lang: 'en' })
  expect(pull).not.toHaveBeenCalled()
  expect(page.text()).not.toContain('Описание текущего места')
  await press('Проверить без записи')
  expect(add.mock.calls[0]?.[0]).toMatchObject({ dry_run: true, experience: DRAFT.experience })

  await button('Собрать заново')!.trigger('click')
  await vi.waitFor(() => expect(calls).toHaveLength(2))
  await router.push('/linkedin-import')
  finish({ ok: true, profile: DRAFT })
  await settle()
  expect(page.text()).not.toContain(DRAFT.headline)
  expect(button('Собрать черновик профиля')).toBeDefined()
})

it('puts back each old text that was replaced, as far as LinkedIn confirms it', async () => {
  const { page, apply, button, press, box } = await openPage()
  await press('Собрать черновик профиля')
  for (const title of ['О себе (About)', 'Описание текущего места', 'Навыки (1)'])
    await box(title).setValue(false)
  await press('Применить в LinkedIn')
  await box('Headline').setValue(false)
  await box('О себе (About)').setValue(true)
  await press('Применить в LinkedIn')

  apply.mockResolvedValueOnce({ ok: false, applied: ['headline'], error: 'auth_required' })
  await press('Вернуть как было')
  for (const text of ['Вернули прежний текст: Хедлайн.', 'Сессия LinkedIn истекла'])
    expect(page.text()).toContain(text)
  await press('Вернуть как было')
  expect(button('Вернуть как было')).toBeUndefined()
  expect(apply.mock.calls.map(([request]) => request)).toEqual([
    { confirmed: true, headline: 'Analyst' },
    { confirmed: true, about: 'I count' },
    { confirmed: true, headline: 'Аналитик', about: 'О' },
    { confirmed: true, about: 'О' },
  ])
})

it.each([
  ['when the user asks for it', ['Прочитать профиль', 'Применить в LinkedIn']],
  ['before it is overwritten', ['Применить в LinkedIn']],
])('a profile that couldn’t be read is read %s, without another draft', async (_, buttons) => {
  const { page, calls, read, button, press } = await openPage()
  read.mockResolvedValueOnce({ ok: false, error: 'run_active' })
  await press('Собрать черновик профиля')
  expect(page.text()).toContain('Не прочитано')
  await press(...buttons)
  expect(calls).toHaveLength(1)
  expect(button('Вернуть как было')).toBeDefined()
})

it('says which texts were empty before: those can only be deleted by hand', async () => {
  const { page, button, press } = await openPage({ before: { headline: '', about: ' ' } })
  await press('Собрать черновик профиля', 'Применить в LinkedIn')
  expect(button('Вернуть как было')).toBeUndefined()
  expect(page.text()).toContain('Раньше здесь было пусто: Хедлайн, О себе.')
})

it('offers nothing in place of a text that the resume has no other for', async () => {
  const { button, press, box } = await openPage({
    answer: () => ({ ok: true, profile: { ...DRAFT, headline: '', about: '', experience: [], skills: [] } }),
  })
  await press('Собрать черновик профиля')
  expect(box('О себе (About)').element).toMatchObject({ checked: false, disabled: true })
  expect(button('Применить в LinkedIn')!.element.disabled).toBe(true)
})

it('a write that ends early names what was done', async () => {
  const { page, apply, add, press } = await openPage()
  await press('Собрать черновик профиля')
  apply.mockResolvedValueOnce({ ok: false, applied: ['headline'], error: 'about_not_saved' })
  await press('Применить в LinkedIn')
  expect(page.text()).toContain('LinkedIn не дал применить всё. Применено: Хедлайн.')

  add.mockResolvedValueOnce({ ok: false, added: ['Junior'], skipped: ['Russian'], error: 'governor_blocked' })
  await press('Дописать в LinkedIn')
  expect(add.mock.calls[0]?.[0]).toMatchObject({ dry_run: false, experience: [job('Junior')] })
  for (const text of ['Записали: Junior', 'пропустили: Russian', 'Упёрлись в дневной лимит'])
    expect(page.text()).toContain(text)
})

it('reads the profile when the answer to a write is lost, and meanwhile says so', async () => {
  const { page, apply, read, button, press, settle } = await openPage()
  await press('Собрать черновик профиля')
  apply.mockResolvedValueOnce({ ok: false, error: 'network' })
  let answer: (reading: ProfileSectionsAnswer) => void = () => {}
  read.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  await button('Применить в LinkedIn')!.trigger('click')
  await flushPromises()
  expect(page.text()).toContain('LinkedIn не ответил.')
  answer({ ok: true, sections: { headline: 'Analyst', about: 'Old', skills: ['SQL'] } })
  await settle()
  for (const text of [
    'Применено: Хедлайн, Навыки. Не записалось: О себе.',
    'Неизвестно, записалось ли: Последняя позиция.',
  ])
    expect(page.text()).toContain(text)
})

it('what became of a write covers nothing on the page, and is told to a user who has left it', async () => {
  const { page, apply, button, press } = await openPage()
  await press('Собрать черновик профиля')
  const older = toasts()
  await press('Применить в LinkedIn')
  expect(toasts()).toEqual(older)
  apply.mockResolvedValueOnce({ ok: false, applied: ['headline'], error: 'run_active' })
  void button('Применить в LinkedIn')!.trigger('click')
  page.unmount()
  await flushPromises()
  expect(toasts().at(-1)).toMatch(/^Применено: Хедлайн. Идёт запуск откликов/)
})

it('leaves empty fields out of a copied job', () => {
  expect(experienceBlock(job('Lead'))).toBe('Lead\n2020\nLead!')
})
