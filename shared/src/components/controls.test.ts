/*
 * Mounts the form controls and drives them with clicks, typing and key presses. The common rule is
 * that a control reports a change and then shows what its owner holds. Most cases pass a fixed
 * `modelValue`, which stands for an owner that doesn't take the change over; one number field has
 * an owner that stores a capped value. Controls are attached to the document where focus, form
 * submission or a lookup by id depends on it.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { describe, expect, it, vi } from 'vitest'
import { h, nextTick, ref } from 'vue'
import AppButton from './AppButton.vue'
import NumberField from './NumberField.vue'
import RadioMark from './RadioMark.vue'
import SegmentedControl from './SegmentedControl.vue'
import SelectField from './SelectField.vue'
import TextField from './TextField.vue'
import ToggleSwitch from './ToggleSwitch.vue'

it('ignores presses on a busy button, submitting included, without losing the focus', async () => {
  const submit = vi.fn((event: Event) => event.preventDefault())
  const press = vi.fn()
  // The button stands in a form within the document, because a submit button outside one submits
  // nothing. The spy on `onsubmit` prevents the default, so the page isn't left.
  const button = mount(AppButton, {
    props: { busy: true, type: 'submit', onClick: press },
    slots: { default: 'Сохраняем…' },
    attachTo: document.body.appendChild(Object.assign(document.createElement('form'), { onsubmit: submit })),
  })
  button.get('button').element.focus()
  await button.trigger('click')
  expect([press, submit].map((spy) => spy.mock.calls.length)).toEqual([0, 0])
  expect(document.activeElement).toBe(button.element)
  await button.setProps({ busy: false })
  await button.trigger('click')
  // The second click shows that the zeros before came from `busy` and not from a form that was
  // wired up wrongly.
  expect([press, submit].map((spy) => spy.mock.calls.length)).toEqual([1, 1])
})

it('a button that its own press disables keeps the focus until its user goes on', async () => {
  const press = vi.fn()
  const button = mount(AppButton, {
    props: { disabled: false, onClick: press },
    slots: { default: 'Сохранить' },
    attachTo: document.body,
  })
  const { element } = button.get('button')
  element.focus()
  // While the button has the focus, `disabled` appears as `aria-disabled` and presses are ignored.
  // The real `disabled` attribute comes after the blur, one tick later.
  await button.setProps({ disabled: true })
  element.click()
  expect([document.activeElement, element.getAttribute('aria-disabled'), press.mock.calls.length]).toEqual([
    element,
    'true',
    0,
  ])
  element.blur()
  await button.vm.$nextTick()
  expect(element.disabled).toBe(true)
})

it('shows what holds until the owner has taken a change over', async () => {
  const toggle = mount(ToggleSwitch, { props: { modelValue: false, label: 'Автоподъём' } })
  const input = toggle.get('input')
  await input.setValue(true)
  expect(toggle.emitted('update:modelValue')).toEqual([[true]])
  // The click has already ticked the input, and it is set back a little later, so the check has to
  // wait. Once the prop is true, the tick stays.
  await vi.waitFor(() => expect(input.element.checked).toBe(false))
  await toggle.setProps({ modelValue: true })
  expect(input.element.checked).toBe(true)

  const radios = mount(
    () => ['hh', 'avito'].map((value) => h(RadioMark<string>, { value, name: 'board', modelValue: 'hh' })),
    { attachTo: document.body },
  )
  const marks = radios.findAll('input').map((radio) => radio.element)
  // Both radio buttons share a name, so the browser deselects "hh" when "avito" is clicked.
  // Undoing the click must therefore also select "hh" again, not just deselect "avito".
  marks[1]!.click()
  await vi.waitFor(() => expect(marks.map((mark) => mark.checked)).toEqual([true, false]))

  const options = [
    { value: null, label: 'Любой' },
    { value: 3, label: 'От 3 лет' },
  ]
  const select = mount(SelectField<number | null>, { props: { modelValue: null, options } })
  // The value in the DOM is the position of the option, not its own value: "1" chooses the second
  // option, and 3 is emitted as a number. This lets `null` be an option too.
  await select.get('select').setValue('1')
  expect(select.emitted('update:modelValue')).toEqual([[3]])
  await vi.waitFor(() => expect(select.get('select').element.selectedOptions[0]?.text).toBe('Любой'))
})

it('ties label, hint, error and the caller’s own attributes to the input', () => {
  const enter = vi.fn()
  const field = mount(TextField, {
    props: { label: 'Город', hint: 'Один', error: 'Нет такого', id: 'city', onKeydown: enter, class: 'wide' },
    attachTo: document.body,
  })
  const input = field.get('input').element
  expect(input.labels?.[0]?.textContent).toBe('Город')
  const described = input.getAttribute('aria-describedby')!.split(' ')
  // The ids in `aria-describedby` must lead to elements in the document, with the hint before the
  // error.
  expect(described.map((id) => document.getElementById(id)?.textContent)).toEqual(['Один', 'Нет такого'])
  // This event doesn't bubble, so a listener on the surrounding element wouldn't hear it: the call
  // proves that the listener is on the input.
  input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
  expect(enter).toHaveBeenCalledOnce()
  // The class goes the other way, to the surrounding element and not to the input.
  expect([field.classes('wide'), input.classList.contains('wide')]).toEqual([true, false])
})

describe('NumberField', () => {
  it('reports a number as typed and an empty field as null, and shows what its owner made of it', async () => {
    const field = mount(NumberField, { props: { modelValue: 10, min: 1, max: 10 } })
    const input = field.get('input')
    input.element.value = '25'
    await input.trigger('input')
    input.element.value = ''
    await input.trigger('input')
    // 25 is above `max` and is still reported as typed: limiting it is left to the owner.
    expect(field.emitted('update:modelValue')).toEqual([[25], [null]])
    // The owner kept 10, so nothing is drawn again by itself.
    input.element.value = '25'
    // The `change` event is what brings 10 back; the `input` events before it left the typed text
    // alone.
    await input.trigger('change')
    await vi.waitFor(() => expect(input.element.value).toBe('10'))
  })

  it('leaves what is typed alone until the user leaves it, and what is no number also then', async () => {
    const amount = ref<number | null>(5)
    // This owner caps the amount at 200 000. The `value &&` passes `null` on, which `Math.min`
    // would turn into 0.
    const field = mount(
      () =>
        h(NumberField, {
          modelValue: amount.value,
          'onUpdate:modelValue': (value: number | null) =>
            void (amount.value = value && Math.min(value, 200_000)),
        }),
      { attachTo: document.body },
    )
    const { element } = field.get('input')
    // Returns the text in the field while typing, the owner's amount at that moment, and the text
    // after the blur. The first two must be read before the blur, which may rewrite the text.
    const type = async (text: string) => {
      element.focus()
      element.value = text
      await field.get('input').trigger('input')
      const whileTyping = [element.value, amount.value]
      element.blur()
      await flushPromises()
      return [...whileTyping, element.value]
    }
    expect(await type('150.000')).toEqual(['150.000', 150_000, '150000'])
    // "300 000" is read as 300 000 and capped by the owner, but the typed text stays until the
    // blur and becomes "200000" only then. In the line before, the dot in "150.000" separates
    // thousands.
    expect(await type('300 000')).toEqual(['300 000', 200_000, '200000'])
    // Text that is no number is reported as `null` and stays in the field, so that the user can
    // correct it next to the error.
    expect(await type('от 100 до 200')).toEqual(['от 100 до 200', null, 'от 100 до 200'])
    expect(field.get('[role=alert]').text()).toBe('Здесь нужно число.')
    // For example by a button that removes all filters.
    amount.value = 2.5
    await nextTick()
    // A value that the owner sets by itself replaces even text that couldn't be read, and is
    // written with a decimal comma.
    expect(element.value).toBe('2,5')
  })

  it('counts within its bounds', async () => {
    const field = mount(NumberField, { props: { modelValue: 9, min: 1, max: 10, step: 5, stepper: true } })
    const [less, more] = field.findAll('button')
    await more!.trigger('click')
    await less!.trigger('click')
    // Both presses count from 9, since the prop doesn't change in between: 9 + 5 = 14 is held at
    // the maximum of 10, and 9 - 5 gives 4.
    expect(field.emitted('update:modelValue')).toEqual([[10], [4]])
    await field.setProps({ modelValue: 10 })
    expect([less, more].map((button) => button!.attributes('disabled') !== undefined)).toEqual([false, true])
  })
})

it('moves through tabs by keyboard and chooses only on a press', async () => {
  const options = ['a', 'b', 'c'].map((value) => ({ value, label: value }))
  const tabs = mount(SegmentedControl<string>, {
    props: { options, label: 'Части', modelValue: 'b', tabs: true },
    attachTo: document.body,
  })
  const keys = ['ArrowRight', 'ArrowRight', 'ArrowLeft', 'Home', 'End']
  const visited: (string | null)[] = []
  for (const key of keys) {
    await tabs.trigger('keydown', { key })
    visited.push(document.activeElement!.textContent.trim())
  }
  // The path starts at the chosen "b" and wraps around: right to "c", right to "a", left to "c",
  // then Home to "a" and End to "c".
  expect(visited).toEqual(['c', 'a', 'c', 'a', 'c'])
  expect(tabs.emitted('update:modelValue')).toBeUndefined()
  // The focus is on "c" by now, but the Tab key still leads to the chosen tab, as nothing was
  // pressed.
  expect(tabs.findAll('[tabindex="0"]').map((tab) => tab.text())).toEqual(['b'])
})
