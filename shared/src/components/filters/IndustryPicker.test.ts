/*
 * Checks the table of industries and the picker that searches it. The picker is mounted with an
 * owner that hands each emitted value back as the prop, so one press builds on the result of the
 * last.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, expect, it, vi } from 'vitest'
import { INDUSTRY_OPTIONS } from '@shared/constants/industries'
import { setInterfaceLanguage } from '@shared/i18n'
import IndustryPicker from './IndustryPicker.vue'

afterEach(() => setInterfaceLanguage('ru'))

it('gives each industry the group whose code it begins with', () => {
  const byCode = new Map(INDUSTRY_OPTIONS.map((option) => [option.value, option]))
  const groups = INDUSTRY_OPTIONS.filter(({ parent }) => !parent)
  // Equal sizes of list and map prove that no code occurs twice.
  expect([INDUSTRY_OPTIONS.length, byCode.size, groups.length]).toEqual([326, 326, 30])
  expect(byCode.get('51.675')).toMatchObject({ label: 'Энергоснабжение', parent: 'ЖКХ' })
})

it('finds industries by a word of theirs or of their group, and takes chosen ones out', async () => {
  const picker = mount(IndustryPicker, {
    props: {
      modelValue: '51.671,999',
      'onUpdate:modelValue': (codes: string) => void picker.setProps({ modelValue: codes }),
    },
    attachTo: document.body,
  })
  const written = () => picker.emitted('update:modelValue')?.flat()
  const labels = () => picker.findAll('button').map((chip) => chip.text())
  // Each chosen code has a chip; 999 gets no label and shows as the bare code.
  await vi.waitFor(() => expect(labels()).toEqual([expect.stringContaining(' · ЖКХ'), '999']))

  const field = picker.get('input')
  await field.setValue('  жКх ')
  // The first two buttons are the chosen chips, so the matches begin at the third.
  const found = labels().slice(2)
  expect([found.length, found.filter((label) => label === 'ЖКХ').length]).toEqual([8, 1])
  await picker.findAll('button')[2]!.trigger('click')
  await picker.get('[aria-label="Убрать отрасль: 999"]').trigger('click')
  // The new code 51.667 goes to the end, and then 999 is taken out from the middle.
  expect(written()).toEqual(['51.671,999,51.667', '51.671,51.667'])
  expect([field.element.value, document.activeElement]).toEqual(['', field.element])
  await flushPromises()
})
