/*
 * Checks where the focus goes when entries of a list disappear, for bare buttons and for rows with
 * names. `showList` mounts a list that is redrawn from its `names`, and `change` replaces them and
 * reads the focus after the update. Each step starts from the focus that the one before it left,
 * so their order matters.
 */
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { defineComponent, h, ref, type VNode } from 'vue'
import { useListFocus } from './useListFocus'

/** Shows `names`, and returns what has the focus once they have changed. */
function showList(drawn: (name: string) => VNode) {
  const Entries = defineComponent({
    props: { names: { type: Array<string>, required: true } },
    setup(props) {
      const list = ref<HTMLElement | null>(null)
      useListFocus(list, () => props.names)
      return () => h('div', { ref: list }, props.names.map(drawn))
    },
  })
  const list = mount(Entries, { props: { names: ['a', 'b', 'c', 'd'] }, attachTo: document.body })
  const change = async (...names: string[]) => {
    await list.setProps({ names })
    return document.activeElement
  }
  return { list, change }
}

it('moves the focus to what takes the place of a removed control, and leaves it alone elsewhere', async () => {
  const { list, change } = showList((name) => h('button', { key: name }, name))
  list.findAll('button')[1]?.element.focus()
  expect((await change('a', 'c', 'd'))?.textContent).toBe('c')
  // `c` is still there, so the focus doesn't move.
  expect((await change('a', 'c'))?.textContent).toBe('c')
  // Place 1 is now empty, so the last control gets the focus.
  expect((await change('a'))?.textContent).toBe('a')
  list.get('button').element.blur()
  expect(await change('x', 'y')).toBe(document.body)
})

it('moves it from a removed row to the name of the next one, not to a button that removes', async () => {
  const { list, change } = showList((name) => {
    // Only `c` has a link in its name; for the others the `data-name` element itself must take the
    // focus.
    const title = name === 'c' ? h('a', { href: '#' }, name) : name
    return h('li', { key: name }, [h('b', { 'data-name': '' }, [title]), h('button', 'Удалить')])
  })
  list.findAll('button')[1]?.element.focus()
  expect((await change('a', 'c', 'd'))?.outerHTML).toBe('<a href="#">c</a>')
  expect((await change('a', 'd'))?.outerHTML).toContain('>d</b>')
  expect((await change('a'))?.outerHTML).toContain('>a</b>')
  // Without any row left, the list itself is focused.
  expect(await change()).toBe(list.element)
})
