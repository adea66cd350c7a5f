/*
 * Checks four small parts of the filter forms by themselves. The tests play the owner: they read
 * what a part emits and hand new props back, which shows what a part does itself and what it
 * leaves to its owner. Most are attached to the document, because focus and visibility can't be
 * checked otherwise.
 */
import { mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import ChipsField from '@shared/components/ChipsField.vue'
import CompanyBlacklistEditor from './CompanyBlacklistEditor.vue'
import FilterSection from './FilterSection.vue'
import SalaryRange from './SalaryRange.vue'

it('keeps the content of a closed section, and leaves an owned state to its owner', async () => {
  const own = mount(FilterSection, {
    props: { title: 'Фильтры', defaultOpen: true },
    slots: { default: '<input>' },
    attachTo: document.body,
  })
  await own.get('input').setValue('черновик')
  await own.get('button').trigger('click')
  // The content is hidden and not unmounted; otherwise the typed draft would be lost.
  expect(own.get('input').isVisible()).toBe(false)
  expect(own.get('input').element.value).toBe('черновик')
  expect(own.emitted()).toMatchObject({ 'update:open': [[false]] })
  // Closing must not be reported as `opened`.
  expect(own.emitted('opened')).toBeUndefined()

  // With `open` given, a press just asks. Both events go out, but the section stays shut until the
  // owner changes the prop.
  const owned = mount(FilterSection, { props: { title: 'Фильтры', open: false }, attachTo: document.body })
  await owned.get('button').trigger('click')
  expect(owned.get('button').attributes('aria-expanded')).toBe('false')
  expect(owned.emitted()).toMatchObject({ 'update:open': [[true]], opened: [[]] })
  await owned.setProps({ open: true })
  expect(owned.get('button').attributes('aria-expanded')).toBe('true')
})

it('adds a company by Enter without submitting the form around, and is locked while it is saved', async () => {
  const submit = vi.fn((event: Event) => event.preventDefault())
  // The editor sits in a real form, since Enter in a field submits the form around it by default.
  const form = document.body.appendChild(Object.assign(document.createElement('form'), { onsubmit: submit }))
  const editor = mount(CompanyBlacklistEditor, {
    props: { companies: ['Acme', 'ACME'], modelValue: '  ' },
    attachTo: form,
  })
  // It has to be cancelable, else `defaultPrevented` would stay false whatever the editor does.
  const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true })
  editor.get('input').element.dispatchEvent(enter)
  // Even a blank text is passed on by `add`; judging it is left to the owner.
  expect([enter.defaultPrevented, editor.emitted('add')?.length]).toEqual([true, 1])
  // Two names that differ just in case are separate entries, and the exact one is reported.
  await editor.get('[aria-label="Удалить ACME"]').trigger('click')
  expect(editor.emitted('remove')).toEqual([['ACME']])
  expect(submit).not.toHaveBeenCalled()

  await editor.setProps({ modelValue: 'Ромашка', saving: true })
  expect(editor.findAll('input, button').every((control) => 'disabled' in control.attributes())).toBe(true)
})

const WORDS = ['go', 'vue']
it.each([
  ['the clicked chip is gone', '[aria-label="Удалить vue"]', ['go']],
  ['a word was added with the button', '[aria-label="Добавить"]', ['go', 'vue', 'rust']],
  ['a word was there already', '[aria-label="Добавить"]', WORDS],
])('goes on in the text field when %s', async (_, pressed, words) => {
  const field = mount(ChipsField, {
    props: { words: WORDS, name: 'Навыки', compact: true, modelValue: 'rust' },
    attachTo: document.body,
  })
  const button = field.get<HTMLElement>(pressed)
  button.element.focus()
  await button.trigger('click')
  // The owner's reply to the press: the new words and an emptied field. In the last case the words
  // are unchanged, so the focus can't depend on the list changing.
  await field.setProps({ words, modelValue: '' })
  await field.vm.$nextTick()
  expect(document.activeElement).toBe(field.get('input').element)
})

it('turns a reversed salary round only when both of its fields have been left', async () => {
  const range = mount(SalaryRange, { props: { min: 50, max: 90 }, attachTo: document.body })
  const [min, max] = range.findAll('input')
  min!.element.focus()
  await min!.setValue(250)
  await range.setProps({ min: 250 })
  // 250 to 90 is reversed now, but the focus moves to the other field, so the user may still be
  // correcting it. With 300 the range is in order.
  max!.element.focus()
  await max!.setValue(300)
  await range.setProps({ max: 300 })
  expect([min!.element.value, max!.element.value]).toEqual(['250', '300'])
  await max!.setValue(200)
  await range.setProps({ max: 200 })
  // Now the focus leaves both fields, and 250 to 200 is turned into 200 to 250.
  max!.element.blur()
  await range.vm.$nextTick()
  expect([range.emitted('update:min')?.at(-1), range.emitted('update:max')?.at(-1)]).toEqual([[200], [250]])
})
