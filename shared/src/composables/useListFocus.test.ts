import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import { useListFocus } from './useListFocus'

it('moves the focus to what takes the place of a removed entry, and leaves it alone elsewhere', async () => {
  const Entries = defineComponent({
    props: { names: { type: Array<string>, required: true } },
    setup(props) {
      const list = ref<HTMLElement | null>(null)
      useListFocus(list, () => props.names)
      return () =>
        h(
          'div',
          { ref: list },
          props.names.map((name) => h('button', { key: name }, name)),
        )
    },
  })
  const list = mount(Entries, { props: { names: ['a', 'b', 'c', 'd'] }, attachTo: document.body })
  const focused = () => document.activeElement?.textContent
  list.findAll('button')[1]?.element.focus()
  await list.setProps({ names: ['a', 'c', 'd'] })
  expect(focused()).toBe('c')
  await list.setProps({ names: ['a', 'c'] })
  expect(focused()).toBe('c')
  await list.setProps({ names: ['a'] })
  expect(focused()).toBe('a')
  list.get('button').element.blur()
  await list.setProps({ names: ['x', 'y'] })
  expect(document.activeElement).toBe(document.body)
})
