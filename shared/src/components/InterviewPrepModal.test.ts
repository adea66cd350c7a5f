import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { fakeService, HUNG, json, type RecordedCall } from '../../../test/ui/fakeService'
import InterviewPrepModal from './InterviewPrepModal.vue'

const QUESTIONS = {
  ok: true,
  vacancy_title: 'Старший аналитик',
  questions: [
    { category: 'technical', question: 'Что такое p-value?', hint: 'Понимание статистики' },
    { category: 'experience', question: 'Чем вы гордитесь?' },
  ],
}
const FEEDBACK = {
  ok: true,
  feedback: { verdict: 'Ясно и коротко', strengths: ['Пример'], improvements: [] },
}

let answer: (call: RecordedCall) => object | Promise<object>
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] })
  // The fingerprint of an operation is its text itself: the real one is computed outside of the test's turns.
  vi.spyOn(crypto.subtle, 'digest').mockImplementation((_, data) =>
    Promise.resolve(new Uint8Array(data as Uint8Array).buffer),
  )
  answer = ({ path }) => (path === '/api/interview/prep' ? QUESTIONS : FEEDBACK)
})
afterEach(() => {
  vi.useRealTimers()
})

async function open() {
  const calls = fakeService((call) => answer(call))
  const routes = [{ path: '/:page(.*)', component: { render: () => null } }]
  const router = createRouter({ history: createMemoryHistory(), routes })
  await router.push('/funnel')
  const card = { id: 37, vacancy_title: 'Аналитик', employer: 'Полдень', outcome: 'interview' as const }
  const dialog = mount(InterviewPrepModal, {
    props: { card },
    global: { plugins: [router] },
    attachTo: document.body,
  })
  await flushPromises()
  const buttons = (name: string) =>
    [...document.querySelectorAll('button')].filter(({ textContent }) => textContent.trim() === name)
  return {
    dialog,
    calls,
    router,
    button: (name: string) => buttons(name).at(-1),
    text: () => document.body.textContent,
    async press(name: string) {
      buttons(name).at(-1)?.click()
      await flushPromises()
    },
    async write(text: string) {
      const field = document.querySelector('textarea')!
      field.value = text
      field.dispatchEvent(new Event('input'))
      await flushPromises()
    },
  }
}

it('judges an answer of 20 characters, and asks before that is lost', async () => {
  const { dialog, calls, router, button, text, press, write } = await open()
  await write('девятнадцать букв ты ')
  expect(button('Разобрать ответ')?.disabled).toBe(false)
  await write('девятнадцать буквы  ')
  expect(button('Разобрать ответ')?.disabled).toBe(true)

  await write(' Вероятность увидеть такое случайно ')
  await press('Разобрать ответ')
  expect(calls.at(-1)?.body).toEqual({
    question: 'Что такое p-value?',
    answer: 'Вероятность увидеть такое случайно',
    vacancy_title: 'Старший аналитик',
  })
  expect(text()).toContain('Ясно и коротко')

  void router.push('/applications')
  await flushPromises()
  await press('Продолжить')
  expect(router.currentRoute.value.path).toBe('/funnel')
  document.querySelector<HTMLElement>('[aria-label="Закрыть"]')?.click()
  await flushPromises()
  expect(dialog.emitted('close')).toBeUndefined()
  await press('Закрыть')
  expect(dialog.emitted('close')).toHaveLength(1)
})

it('closes at once without work, and asks while an answer is being judged', async () => {
  const { dialog, press, write, text } = await open()
  const close = async () => {
    document.querySelector<HTMLElement>('[aria-label="Закрыть"]')?.click()
    await flushPromises()
  }
  await write('   ')
  await close()
  expect(dialog.emitted('close')).toHaveLength(1)
  answer = () => HUNG
  await write('Достаточно длинный ответ на вопрос')
  await press('Разобрать ответ')
  await close()
  expect(text()).toContain('Закрыть подготовку?')
})

it('starts anew when the server has said "in progress" for two minutes', async () => {
  answer = () => ({ ok: false, error: 'operation_in_progress' })
  const { calls, press, text } = await open()
  expect(text()).toContain('Вопросы ещё готовятся')
  const keys = () => calls.map(({ headers }) => headers.get('Idempotency-Key'))
  vi.setSystemTime(Date.now() + 119_000)
  await press('Попробовать ещё раз')
  vi.setSystemTime(Date.now() + 2000)
  await press('Попробовать ещё раз')
  const [first, second, third] = keys()
  expect(second).toBe(first)
  expect(third).not.toBe(first)
})

it.each([
  [
    'a final code',
    { ok: false, error: 'vacancy_required' },
    'Для этого отклика не сохранилось название вакансии.',
    false,
  ],
  ['no questions', { ok: true, questions: [] }, 'AI не ответил. Попробуй ещё раз.', true],
  ['a refusal', json({ detail: 'Сервис отдыхает' }, 400), 'Сервис отдыхает', true],
])('explains why there are no questions: %s', async (_, refusal, message, canRetry) => {
  answer = () => refusal
  const { text, button } = await open()
  expect(text()).toContain(message)
  expect(Boolean(button('Попробовать ещё раз'))).toBe(canRetry)
})
