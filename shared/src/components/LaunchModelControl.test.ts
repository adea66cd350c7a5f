import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { resetServerQueries } from '@shared/lib/serverQuery'
import { notifyServerStateEvent } from '@shared/lib/serverStateBus'
import { fakeService, HUNG, json } from '../../../test/ui/fakeService'
import LaunchModelControl from './LaunchModelControl.vue'

const catalog = {
  models: [
    { id: 'lite', label: 'Лайт', free: true },
    { id: 'terra', label: 'Терра', requires_ultra: true },
  ],
}
const failing = { apply_model: { reason: 'unavailable', selected: 'terra', effective: 'lite' } }
const own = { model: 'qwen', features: ['cover_letter'] }

beforeEach(resetServerQueries)

type Props = InstanceType<typeof LaunchModelControl>['$props']
const open = (props: Props) => mount(LaunchModelControl, { props, attachTo: document.body })

it.each<[string, Partial<Props>, object]>([
  ['Терра', {}, catalog],
  ['gone', { modelValue: 'gone' }, catalog],
  ['Выбираем модель…', { modelValue: null }, catalog],
  ['Выбираем модель…', {}, HUNG],
  ['Сохраняем модель…', { saving: true }, catalog],
  ['Своя модель: qwen', {}, { ...catalog, user_provider: own, effective: failing }],
  ['Модель не подтверждена', {}, json({ detail: 'down' }, 500)],
  ['Модель не подтверждена', {}, { ...catalog, user_provider: own, user_provider_unavailable: true }],
  ['Свой текст', { mode: 'fixed', error: 'Сбой' }, { ...catalog, effective: failing }],
  ['Без сопроводительных', { mode: 'off' }, catalog],
])('sums up who writes: %s %j', async (summary, props, answer) => {
  fakeService(() => answer)
  const control = open({ modelValue: 'terra', mode: 'ai', ...props })
  await flushPromises()
  expect(control.get('b').text()).toContain(summary)
  expect(control.findAll('button').map(({ element }) => element.disabled)).toEqual(
    props.mode ? [] : [props.saving === true],
  )
  expect(control.find('p').exists()).toBe(false)
})

it('tells of a failed save and of a failing model', async () => {
  fakeService(() => ({ ...catalog, effective: failing }))
  const control = open({ modelValue: 'terra', mode: 'ai', error: 'Сбой' })
  await flushPromises()
  expect(control.get('[role="alert"]').text()).toBe('Сбой')
  expect(control.text()).toContain('сейчас пишет Лайт.')
})

it('reads the catalogue again when another account becomes active during the first read', async () => {
  fakeService(() => catalog)
  const control = open({ modelValue: 'terra', mode: 'ai' })
  notifyServerStateEvent('hh-session-switched')
  await flushPromises()
  expect(control.get('b').text()).toBe('Терра')
})

it('reports a chosen and a corrected model, and closes', async () => {
  vi.stubGlobal('matchMedia', () => Object.assign(new EventTarget(), { matches: false }))
  fakeService(() => catalog)
  const control = open({ modelValue: 'terra', mode: 'ai' })
  const sheet = () => document.querySelector('[role="dialog"][aria-label="Выбор модели писем"]')

  await control.get('button').trigger('click')
  await flushPromises()
  sheet()!.querySelector<HTMLElement>('[aria-pressed="false"]')!.click()
  await flushPromises()
  expect([control.emitted('change'), sheet()]).toEqual([[['lite']], null])

  await control.setProps({ modelValue: 'gone' })
  await control.get('button').trigger('click')
  await flushPromises()
  expect([control.emitted('change')?.at(-1), sheet()]).toEqual([['terra'], null])
})
