import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { rememberTelegram } from '@shared/composables/useTelegramLinkSuggestion'
import { useToastState } from '@shared/composables/useToast'
import { forgetDrafts } from '@shared/lib/keptDrafts'
import { logout } from '@shared/lib/session'
import { fakeService, json, type RecordedCall } from '../../../test/ui/fakeService'
import FeedbackInlineButton from './FeedbackInlineButton.vue'
import FeedbackWidget from './FeedbackWidget.vue'

const { toasts } = useToastState()
const dialog = () => document.querySelector<HTMLElement>('[role="dialog"]')
const button = (name: string) =>
  [...document.querySelectorAll('button')].find(
    (each) => each.getAttribute('aria-label') === name || each.textContent.trim() === name,
  )
async function press(name: string) {
  const found = button(name)
  if (!found) throw new Error(`no button "${name}"`)
  found.click()
  await flushPromises()
}
async function type(text: string) {
  const field = dialog()!.querySelector('textarea')!
  field.value = text
  field.dispatchEvent(new Event('input'))
  await flushPromises()
}

let answer: () => Response | Promise<Response>
let telegram: number | null
let calls: RecordedCall[]
const sent = () => calls.filter(({ path }) => path === '/api/feedback').map(({ body }) => body)

beforeEach(() => {
  vi.useFakeTimers()
  telegram = 7
  answer = () => json({ ok: true })
  calls = fakeService(({ path }) => (path === '/api/feedback' ? answer() : { telegram_id: telegram }))
  const page = { template: '<i />' }
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:any*', component: page }],
  })
  const global = { plugins: [router] }
  mount(FeedbackWidget, { props: { source: 'desktop_widget' }, global, attachTo: document.body })
  mount(FeedbackInlineButton, { props: { errorMessage: 'Упало' }, global, attachTo: document.body })
})
afterEach(() => {
  logout()
  vi.useRealTimers()
})

it('repeats an unchanged message under one id, and a changed one under another', async () => {
  answer = () => json({ detail: 'Сервис занят' }, 500)
  await press('Обратная связь')
  expect(button('Отправить')!.disabled).toBe(true)
  await type(' Спасибо ')
  await press('Отправить')
  expect(dialog()!.querySelector('[role="alert"]')!.textContent).toBe('Сервис занят')
  await press('Закрыть')
  await press('Обратная связь')
  await press('Отправить')
  await type('Спасибо!')
  answer = () => json({ ok: true })
  await press('Отправить')

  const [first, second, third] = sent() as { request_id: string }[]
  expect(first).toEqual({
    source: 'desktop_widget',
    message: 'Спасибо',
    request_id: expect.stringMatching(/^[\da-f-]{36}$/),
  })
  expect(second).toEqual(first)
  expect(third!.request_id).not.toBe(first!.request_id)

  expect(dialog()!.textContent).toContain('Спасибо! Передал команде.')
  await vi.advanceTimersByTimeAsync(4000)
  expect(dialog()).toBeNull()
})

it('a draft stays about the error that it was begun with, until it is deleted', async () => {
  await press('Сообщить о проблеме')
  await type('Не открывается')
  await press('Закрыть')
  await press('Обратная связь')
  expect(dialog()!.getAttribute('aria-label')).toBe('Написать в поддержку')
  await press('Отправить')
  expect(sent()).toMatchObject([
    { source: 'desktop_error', context: { page: '/', errorMessage: 'Упало' }, message: 'Не открывается' },
  ])

  await press('Закрыть')
  await press('Сообщить о проблеме')
  await type('Ещё раз')
  await press('Удалить черновик')
  await press('Закрыть')
  await press('Обратная связь')
  expect(dialog()!.getAttribute('aria-label')).toBe('Обратная связь')
})

it('a closed dialog lets the message go on, and tells how it ended', async () => {
  let settle!: (response: Response) => void
  answer = () => new Promise((resolve) => (settle = resolve))
  await press('Обратная связь')
  await type('Привет')
  await press('Отправить')
  await press('Свернуть')
  settle(json({ detail: 'Не вышло.' }, 500))
  await flushPromises()
  expect(toasts.value.map(({ message }) => message)).toEqual([
    'Обращение не отправлено: Не вышло. Текст сохранён — отправь ещё раз.',
  ])
  await press('Обратная связь')
  expect(dialog()!.querySelector('textarea')!.value).toBe('Привет')

  // Whoever signs in again finds it, and nobody else.
  await press('Отправить')
  logout()
  settle(json({ ok: true }))
  await flushPromises()
  expect(dialog()).toBeNull()
  expect(toasts.value).toHaveLength(1)
  await press('Обратная связь')
  expect(dialog()!.querySelector('textarea')!.value).toBe('Привет')
  forgetDrafts()
  await flushPromises()
  expect(dialog()!.querySelector('textarea')!.value).toBe('')
})

it('stays open after the message when Telegram could be linked for the answer, until it is', async () => {
  telegram = null
  await press('Обратная связь')
  await type('Привет')
  await press('Отправить')
  await vi.advanceTimersByTimeAsync(10_000)
  expect(dialog()!.querySelector('a')!.textContent).toBe('Привязать Telegram →')
  dialog()!.querySelector('a')!.click()
  await flushPromises()
  expect(dialog()).toBeNull()

  rememberTelegram(true)
  await press('Обратная связь')
  expect(dialog()!.querySelector('a')).toBeNull()
})
