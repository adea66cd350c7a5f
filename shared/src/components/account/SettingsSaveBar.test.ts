import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { nextTick } from 'vue'
import SettingsSaveBar from './SettingsSaveBar.vue'

it.each([
  ['hidden', {}, undefined, false, ''],
  ['an error with nothing unsaved', { error: 'Нет связи' }, undefined, false, 'Нет связи'],
  ['unsaved', { active: true, dirty: true }, 'Сохранить', true, ''],
  ['saving', { active: true, dirty: true, saving: true }, 'Сохранение…', false, ''],
  ['saved', { active: true, saved: true }, 'Сохранено', false, ''],
  ['changed again after saving', { active: true, saved: true, dirty: true }, 'Сохранено', true, ''],
  ['failed', { active: true, dirty: true, error: 'Нет связи' }, 'Сохранить', true, 'Нет связи'],
] as const)('%s', async (_state, props, label, works, error) => {
  const bar = mount(SettingsSaveBar, { props })
  expect(
    bar
      .findAll('[role="alert"]')
      .map((alert) => alert.text())
      .join(),
  ).toBe(error)
  expect(bar.get('[role=status]').text()).toBe(label === 'Сохранено' ? label : '')
  expect(bar.find('button').exists()).toBe(label !== undefined)
  if (!label) return
  expect(bar.get('button').text()).toBe(label)
  await bar.get('button').trigger('click')
  expect(bar.emitted('save')).toEqual(works ? [[]] : undefined)
})

it('asks before the user leaves with unsaved changes', async () => {
  const bar = mount(SettingsSaveBar, {
    props: { active: true, dirty: true, leavePrompt: true, error: 'Нет связи' },
    attachTo: document.body,
  })
  await nextTick()
  const dialog = document.querySelector('[role="alertdialog"]')!
  expect(dialog.querySelector('[role="alert"]')?.textContent).toBe('Нет связи')
  for (const button of dialog.querySelectorAll('button')) button.click()
  expect(Object.keys(bar.emitted()).filter((name) => name.startsWith('leave'))).toEqual([
    'leaveStay',
    'leaveSave',
    'leaveDiscard',
  ])
})
