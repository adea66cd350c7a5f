/*
 * Mounts the two components that compare an old text with a new one and reads the result from the
 * DOM. For TextChanges, the removed, added and kept pieces are compared as exact strings, spaces
 * included. For BeforeAfterCard, the label, the emitted choice and the disabled state of its input
 * are checked.
 */
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import BeforeAfterCard from './BeforeAfterCard.vue'
import TextChanges from './TextChanges.vue'

it('marks the changes, keeps the text as written, and says when there is nothing to compare', async () => {
  const view = mount(TextChanges, { props: { before: 'Пишу  на Go', after: 'Пишу  на\nRust' } })
  const changes = () => view.find('[role=group]')
  expect(changes().element.textContent).toBe('Пишу  наУдалено:  GoДобавлено: \nRust')
  // The last child is the changed text itself; the first words of `del` and `ins`, such as
  // "Удалено: ", are a label that stands before it.
  expect([view.get('del'), view.get('ins')].map(({ element }) => element.lastChild?.textContent)).toEqual([
    ' Go',
    '\nRust',
  ])

  await view.setProps({ before: null, after: '' })
  expect(changes().exists()).toBe(false)
  expect(view.text()).toContain('Сравнение пока недоступно.')
  expect(view.findAll('.is-whole').map((text) => text.text())).toEqual([
    'Предыдущая версия неизвестна',
    'Пустой раздел',
  ])
})

// In the first case "б в" is two words, below the limit of three, so it is repeated in both the
// old and the new piece, while ". я" has no change after it and stays common. "б в г" reaches the
// limit and stays. With `list` true even the single word "б" stays.
it.each([
  [
    'fewer than three common words belong to the change',
    'а б в г. я',
    'А б в Г. я',
    false,
    '-а б в г +А б в Г =. я',
  ],
  ['three words stay', 'а б в г д', 'А б в г Д', false, '-а +А = б в г  -д +Д'],
  ['in a list, all stay', 'а, б, в', 'А, б, В', true, '-а +А =, б,  -в +В'],
])('shows a rewritten text in one piece: %s', (_, before, after, list, shown) => {
  const view = mount(TextChanges, { props: { before, after, list } })
  const marks = { DEL: '-', INS: '+', SPAN: '=' }
  const parts = [...view.get('[role=group]').element.children].map(
    (part) => marks[part.tagName as keyof typeof marks] + part.lastChild?.textContent,
  )
  expect(parts.join(' ')).toBe(shown)
})

it('offers a text to take, by its title or by words of its own', async () => {
  const card = mount(BeforeAfterCard, {
    props: { modelValue: false, title: 'Навыки', before: 'SQL', after: 'Go' },
  })
  expect(card.get('label').text()).toBe('Навыки')
  await card.get('input').setValue(true)
  expect(card.emitted('update:modelValue')).toEqual([[true]])

  await card.setProps({ confirm: 'Подтверждаю', disabled: true })
  expect(card.get('label').text()).toBe('Подтверждаю')
  expect(card.get('input').element.disabled).toBe(true)
})
