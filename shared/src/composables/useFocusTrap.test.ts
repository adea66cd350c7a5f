/* eslint-disable vue/one-component-per-file */
import { mount } from '@vue/test-utils'
import { afterEach, expect, it } from 'vitest'
import { defineComponent, nextTick, type Ref, ref, useTemplateRef } from 'vue'
import { useBodyScrollLock } from './useBodyScrollLock'
import { hasActiveDialog, useFocusTrap } from './useFocusTrap'

/**
 * Stands in for a dialog. Its root is teleported to `body` and so becomes a child of `body`, the
 * level at which the trap sets `inert`. While `open` is false the root doesn't exist, and the trap
 * lets go.
 */
const Layer = defineComponent({
  props: {
    open: Boolean,
    content: { type: String, required: true },
    level: { type: Number, default: undefined },
  },
  emits: ['close'],
  setup(props, { emit }) {
    useFocusTrap({
      container: useTemplateRef<HTMLElement>('layer'),
      active: () => props.open,
      onEscape: () => emit('close'),
      level: props.level,
    })
    useBodyScrollLock(() => props.open)
  },
  template: '<Teleport to="body"><div v-if="open" ref="layer" v-html="content" /></Teleport>',
})

/**
 * Mounts an opener inside `main` and two closed layers, then returns the refs that open them. It
 * must be attached to the document, or nothing could take the focus. `main` has `aria-live` on
 * purpose: the page must become inert even though it contains a live region.
 */
function page(first: string, second = '', firstLevel?: number, secondLevel?: number) {
  const open = { first: ref(false), second: ref(false) }
  mount(
    defineComponent({
      components: { Layer },
      setup: () => ({ ...open, contents: { first, second }, firstLevel, secondLevel }),
      template: `
        <main aria-live="polite"><button id="opener" @click="first = true" /></main>
        <Layer :open="first" :content="contents.first" :level="firstLevel" @close="first = false" />
        <Layer :open="second" :content="contents.second" :level="secondLevel" @close="second = false" />`,
    }),
    { attachTo: document.body },
  )
  return open
}

/**
 * Waits two ticks: one draws the change, and the other lets work finish that the trap itself puts
 * off by a tick, such as `focusWhatIsLeft`.
 */
async function show(layer: Ref<boolean>, open = true) {
  layer.value = open
  await nextTick()
  await nextTick()
}

const byId = (id: string) => document.getElementById(id)
const branch = (id: string) => [...document.body.children].find((child) => child.contains(byId(id)))
/**
 * Undefined if no element has this id, so an expected `false` also proves that the element is
 * there.
 */
const isInert = (id: string) => branch(id)?.hasAttribute('inert')

/**
 * Sends the key from the focused element. An event made by a script doesn't move the focus by
 * itself, so any move comes from the trap. It must be cancelable, or `defaultPrevented` would stay
 * false.
 */
function press(key: string, init: KeyboardEventInit = {}) {
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...init })
  ;(document.activeElement ?? document.body).dispatchEvent(event)
  return event
}

afterEach(() => document.body.replaceChildren())

it('stacks layers: only the upper one answers keys, and each gives the focus back', async () => {
  const toasts = document.createElement('div')
  toasts.innerHTML = '<p aria-live="polite" id="toast"></p>'
  document.body.append(toasts)
  // The hidden and disabled buttons and the `tabindex="-1"` element are decoys: Tab may reach only
  // `a1` and `a2` in the first layer, `b1` and `b2` in the second.
  const { first, second } = page(
    '<button id="a1"></button><button hidden></button><input id="a2">',
    '<a href="#" id="b1"></a><button disabled></button><i id="b2" tabindex="0"></i><i tabindex="-1"></i>',
  )
  byId('opener')?.focus()
  await show(first)
  expect(document.activeElement).toBe(byId('a1'))
  expect(hasActiveDialog.value).toBe(true)
  expect([isInert('opener'), isInert('toast')]).toEqual([true, false])

  await show(second)
  expect(document.activeElement).toBe(byId('b1'))
  expect([isInert('opener'), isInert('a1'), isInert('b1')]).toEqual([true, true, false])
  // `b1` is the first control, so Shift+Tab wraps to the last one, `b2`, and Tab then wraps back.
  expect(press('Tab', { shiftKey: true }).defaultPrevented).toBe(true)
  expect(document.activeElement).toBe(byId('b2'))
  press('Tab')
  expect(document.activeElement).toBe(byId('b1'))

  // During composition Escape belongs to the input method, so the layer must stay open.
  press('Escape', { isComposing: true })
  expect(second.value).toBe(true)
  // Both traps listen on the document, but the lower one ignores the key because it isn't the last
  // in `traps`.
  press('Escape')
  await nextTick()
  await nextTick()
  expect([first.value, second.value]).toEqual([true, false])
  expect(document.activeElement).toBe(byId('a1'))
  expect([isInert('opener'), isInert('a1')]).toEqual([true, false])

  press('Escape')
  await nextTick()
  await nextTick()
  expect(document.activeElement).toBe(byId('opener'))
  expect(hasActiveDialog.value).toBe(false)
  expect(document.querySelector('[inert]')).toBeNull()
})

it('gives the focus to what surrounds the opener when that has been replaced meanwhile', async () => {
  const { first } = page('<button></button>')
  const group = document.createElement('section')
  group.innerHTML = '<p><button id="replaced"></button></p>'
  document.body.append(group)
  byId('replaced')?.focus()
  await show(first)
  // Removes the opener and its paragraph, so that of the remembered surroundings, `p` and
  // `section`, only the section is still connected.
  group.innerHTML = ''
  press('Escape')
  // Escape has already set `first` to false, so this only waits for the focus to move.
  await show(first, false)
  expect(document.activeElement).toBe(group)
})

it('keeps the page inert when the lower layer closes before the upper one', async () => {
  const { first, second } = page('<button></button>', '<button id="b1"></button>')
  await show(first)
  await show(second)
  await show(first, false)
  expect([isInert('opener'), isInert('b1')]).toEqual([true, false])
  await show(second, false)
  expect(isInert('opener')).toBe(false)
})

it('a layer that opens below another waits for the keyboard', async () => {
  // The second layer opens later but has level 0, so it is inserted before the first: `traps`
  // holds levels 0 and 1, and the first stays on top.
  const { first, second } = page('<button id="a1"></button>', '<button id="b1"></button>', 1, 0)
  await show(first)
  await show(second)
  expect([isInert('a1'), isInert('b1')]).toEqual([false, true])
  press('Escape')
  await nextTick()
  await nextTick()
  expect([first.value, second.value]).toEqual([false, true])
  expect(document.activeElement).toBe(byId('b1'))
})

it('leaves Escape to an open list inside the layer', async () => {
  const { first } = page(`
    <input role="combobox" aria-expanded="true" aria-controls="list">
    <ul role="listbox" id="list"><li tabindex="0" id="option"></li></ul><button id="other"></button>`)
  await show(first)
  // The focus is on the combobox itself here. Next it is on an option, which counts only because
  // `aria-controls` names the id of its list.
  press('Escape')
  byId('option')?.focus()
  press('Escape')
  expect(first.value).toBe(true)
  byId('other')?.focus()
  press('Escape')
  expect(first.value).toBe(false)
})

it('keeps the focus on a layer that has nothing to focus', async () => {
  const { first } = page('<p id="text"></p>')
  await show(first)
  // With no control inside, the layer's root gets `tabindex="-1"` and the focus, and Tab is
  // cancelled so that it can't leave.
  expect(document.activeElement).toBe(byId('text')?.parentElement)
  expect(press('Tab').defaultPrevented).toBe(true)
})

it('lets the page scroll again only after the last layer', async () => {
  // A value other than empty or `hidden` shows that the earlier style is restored, not merely
  // cleared.
  document.body.style.overflow = 'clip'
  const { first, second } = page('', '')
  await show(first)
  await show(second)
  await show(first, false)
  expect(document.body.style.overflow).toBe('hidden')
  await show(second, false)
  expect(document.body.style.overflow).toBe('clip')
  // `afterEach` removes only the children of `body`, not its style.
  document.body.style.overflow = ''
})
