/*
 * Checks the location filter against a faked area service. The first tests follow the
 * comma-separated codes it emits as towns and countries are pressed; the others cover the search
 * by name, its delay, its keyboard use and late answers. The helper mounts the filter with an
 * owner that passes each emitted text back, so a series of presses acts on the current value.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { api } from '@shared/api'
import LocationFilter from './LocationFilter.vue'

/**
 * One area has two levels of parents and the other has none, which gives both forms of an option's
 * text.
 */
const FOUND = {
  items: [
    { id: '237', text: 'Сочи', parent: { text: 'Краснодарский край', parent: { text: 'Россия' } } },
    { id: '13', text: 'Сочава' },
  ],
}

// The search waits before it asks, so the tests move the clock themselves. Storage is emptied so
// that nothing kept by one test reaches the next.
beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
})

/** A filter whose owner takes every change over. */
function place(modelValue = '') {
  const filter = mount(LocationFilter, {
    props: {
      modelValue,
      'onUpdate:modelValue': (codes: string) => void filter.setProps({ modelValue: codes }),
    },
    attachTo: document.body,
  })
  // Matches a part of the text and takes the first hit, so the order of the buttons matters where
  // one name contains another.
  const chip = (name: string) => filter.findAll('button').find((button) => button.text().includes(name))!
  const pressed = () => filter.findAll('[aria-pressed="true"]').map((button) => button.text())
  // Goes to whichever element has the focus, so the keyboard test also fails if the focus leaves
  // the field.
  const key = (name: string) =>
    document.activeElement!.dispatchEvent(
      new KeyboardEvent('keydown', { key: name, bubbles: true, cancelable: true }),
    )
  return { filter, chip, pressed, key, written: () => filter.emitted('update:modelValue')?.flat() ?? [] }
}

it('shows a stored text without rewriting it, and names its areas once for good', async () => {
  const ask = vi.spyOn(api, 'getArea').mockResolvedValue({ name: 'Сочи' })
  // The stored text has a space and a repeated code. It must stay as it is until the user changes
  // something; adding 2 then writes the tidy "1,2,237".
  const { filter, chip, pressed, written } = place('1, 237,1')
  expect(pressed()).toEqual(['🇷🇺 Россия', 'Москва'])
  // Until the name has arrived, the code stands in for it.
  expect(filter.text()).toContain('Регион #237')
  await flushPromises()
  expect(chip('Сочи').attributes('aria-label')).toBe('Убрать Сочи')
  expect(written()).toEqual([])

  await chip('СПб').trigger('click')
  expect(written()).toEqual(['1,2,237'])
  // A second filter knows the name already, so there is one request in all.
  expect(place('237').filter.text()).toContain('Сочи')
  expect(ask).toHaveBeenCalledOnce()
})

it('keeps found areas beside a country, and goes back to the default without either', async () => {
  // The name of 237 can't be loaded here, and the buttons have to work regardless.
  vi.spyOn(api, 'getArea').mockRejectedValue(new Error('offline'))
  const { chip, written } = place('237')
  await chip('Россия').trigger('click')
  await chip('Казахстан').trigger('click')
  await chip('Алматы').trigger('click')
  await chip('Вся страна').trigger('click')
  await chip('Россия по умолчанию').trigger('click')
  // Almaty, 160, replaces its country, 40, and the button for the whole country brings 40 back.
  expect(written()).toEqual(['', '40', '160', '40', ''])
})

it('says that an added town doesn’t narrow a whole country, and offers to search there alone', async () => {
  vi.spyOn(api, 'getArea').mockResolvedValue({ name: 'Сочи' })
  const { filter, chip, written } = place('113,237')
  expect(filter.text()).toContain('по всей стране: Россия.')
  await chip('Москва').trigger('click')
  expect(filter.text()).not.toContain('по всей стране')
  await chip('Вся страна').trigger('click')
  // A triggered click doesn't move the focus as a real one does, so the button gets it by hand.
  chip('Искать только здесь').element.focus()
  await chip('Искать только здесь').trigger('click')
  // Moscow, 1, takes the place of its country, 113, while the added 237 stays throughout. The last
  // press drops the country and leaves 237 alone.
  expect(written()).toEqual(['1,237', '113,237', '237'])
  expect(document.activeElement?.getAttribute('aria-label')).toBe('Убрать Сочи')
})

describe('the search by name', () => {
  it('finds and picks an area with the keyboard alone', async () => {
    const suggest = vi.spyOn(api, 'suggestAreas').mockResolvedValue(FOUND)
    const { filter, key, written } = place()
    const field = filter.get('input')
    field.element.focus()
    await field.setValue('С')
    expect(field.attributes('aria-expanded')).toBe('false')
    await field.setValue('Со')
    expect(filter.get('[role="status"]').text()).toBe('Поиск…')
    await vi.advanceTimersByTimeAsync(200)
    // Typed 200 ms after "Со", this starts the wait anew. "Со" is therefore never asked for, and
    // the one request carries the text without its trailing space.
    await field.setValue('Соч ')
    await vi.advanceTimersByTimeAsync(300)
    expect(suggest.mock.calls).toEqual([['Соч']])
    expect(filter.findAll('[role="option"]').map((option) => option.text())).toEqual([
      'Сочи Краснодарский край · Россия',
      'Сочава',
    ])

    // Down, up and down again ends on the first option, which Enter then picks.
    for (const name of ['ArrowDown', 'ArrowUp', 'ArrowDown']) {
      key(name)
      await flushPromises()
    }
    key('Enter')
    await flushPromises()
    expect(written()).toEqual(['237'])
    expect([field.element.value, document.activeElement]).toEqual(['', field.element])
    expect(filter.text()).toContain('Сочи')
  })

  it('ignores an answer that a newer question has overtaken, and says when it failed', async () => {
    // Collects a settling function per request, so the test can answer in the order it likes.
    const answers: ((answer: typeof FOUND | Error) => void)[] = []
    vi.spyOn(api, 'suggestAreas').mockImplementation(
      () =>
        new Promise((resolve, reject) =>
          answers.push((answer) => (answer instanceof Error ? reject(answer) : resolve(answer))),
        ),
    )
    const { filter } = place()
    const field = filter.get('input')
    await field.trigger('focus')
    for (const text of ['Соч', 'Сочи']) {
      await field.setValue(text)
      await vi.advanceTimersByTimeAsync(300)
    }
    // The newer question fails first and the older one succeeds after it. The late list must
    // neither appear nor replace the error.
    answers[1]!(new Error('offline'))
    answers[0]!(FOUND)
    await flushPromises()
    expect(filter.get('[role="status"]').text()).toBe('Не удалось загрузить. Попробуй ещё раз.')
    expect(filter.findAll('[role="option"]')).toHaveLength(0)
  })
})
