/*
 * Checks how the captcha panel polls for a picture, sends the typed answer and reacts when the
 * picture changes. A fake service answers from `picture` and `answered`, which the tests change
 * while the panel is mounted, and fake timers move the polling forward. Requests are recorded in
 * `calls`, from which `answers` takes the bodies of the POST requests.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fakeService, json, type RecordedCall } from '../../../../test/ui/fakeService'
import ApplyCaptchaPanel from './ApplyCaptchaPanel.vue'

let picture: string | null
let answered: () => Response | object
let calls: RecordedCall[]
beforeEach(() => {
  vi.useFakeTimers()
  picture = 'one'
  answered = () => ({ ok: true })
  // The same string serves as image and frame ID, so `shown()` tells which frame is on screen.
  // Both variables are read at each request, so a change takes effect at the next one.
  calls = fakeService(({ method }) =>
    method === 'POST' ? answered() : { has_captcha: true, image_base64: picture, frame_id: picture },
  )
})
afterEach(() => {
  vi.useRealTimers()
})

const wait = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000).then(flushPromises)
const answers = () => calls.filter(({ method }) => method === 'POST').map(({ body }) => body)

async function open() {
  const panel = mount(ApplyCaptchaPanel, { props: { attempt: 1 }, attachTo: document.body })
  await wait(0.1)
  return {
    panel,
    typed: () => panel.get('input').element.value,
    shown: () => panel.find('img').attributes('src')?.split(',')[1],
    async send(text: string) {
      await panel.get('input').setValue(text)
      await panel.get('form').trigger('submit')
      await wait(0.1)
    },
  }
}

it('sends the answer for the picture on screen, and shows the next one after a wrong answer', async () => {
  const { panel, send, shown, typed } = await open()
  expect(document.activeElement).toBe(panel.get('input').element)
  // Blank input must send nothing, and the second answer must arrive trimmed, so just one POST is
  // expected.
  await send('  ')
  await send(' 123 ')
  expect(answers()).toEqual([{ answer: '123', frame_id: 'one' }])
  // The old picture, or none, means that the answer is still being checked.
  await wait(3)
  picture = null
  await wait(3)
  expect(panel.text()).toBe('Проверяем ответ…')

  picture = 'two'
  await panel.setProps({ attempt: 2, rejected: true })
  await wait(0.1)
  expect(panel.text()).toMatch('HH не принял ответ')
  expect([shown(), typed()]).toEqual(['two', ''])
})

it('empties the field when the picture changes under a typed answer', async () => {
  const { panel, send, shown, typed } = await open()
  // The field is still empty here, so this change of picture needs no notice.
  picture = 'two'
  await wait(3)
  expect(panel.text()).not.toMatch('Картинка обновилась')
  await panel.get('input').setValue('12')
  picture = 'three'
  await wait(3)
  expect(panel.text()).toMatch('Картинка обновилась')
  expect(typed()).toBe('')

  // The server refuses this answer with 409. The new picture must appear within the 0.1 seconds
  // that `send` waits.
  picture = 'four'
  answered = () => json({ detail: 'captcha_frame_changed' }, 409)
  await send('34')
  expect([shown(), typed()]).toEqual(['four', ''])
  expect(panel.text()).toMatch('Картинка обновилась')
})

it('keeps the typed answer when sending fails', async () => {
  const { panel, send, typed } = await open()
  answered = () => json({}, 503)
  await send('123')
  expect(panel.text()).toMatch('Не удалось отправить ответ')
  expect(typed()).toBe('123')
})
