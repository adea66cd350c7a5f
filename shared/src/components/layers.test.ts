/*
 * Mounts modal dialogs and a popover panel into the real document and checks how they take clicks,
 * keys and focus. The helpers look dialogs up in the whole document instead of in a wrapper, so
 * they also find one that is rendered outside its component. Because they count everything there,
 * a dialog left over from another test would change the results. Keys go to whatever has the
 * focus, so each press also depends on where the focus went before.
 */
import { mount } from '@vue/test-utils'
import { describe, expect, it, vi } from 'vitest'
import { h, nextTick } from 'vue'
import { searchModes } from '@shared/constants/searchModes'
import ConfirmModal from './ConfirmModal.vue'
import PopPanel from './PopPanel.vue'
import SearchModeHelp from './SearchModeHelp.vue'

const dialogs = () => [...document.querySelectorAll<HTMLElement>('[aria-modal="true"]')]
/**
 * Takes the last dialog in document order, so with two open, `buttons` and `words` read the later
 * one.
 */
const card = () => dialogs().at(-1)!
const buttons = () => [...card().querySelectorAll('button')]
const words = () => buttons().map((button) => button.textContent.trim())
/**
 * Bubbles, so that a listener on the dialog or the document hears a key pressed on the focused
 * button.
 */
const press = (key: string) =>
  document.activeElement!.dispatchEvent(
    new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }),
  )

/**
 * Attached to the body because an element outside the document can't take the focus. The tick lets
 * work that follows mounting finish first.
 */
async function ask(props: Partial<InstanceType<typeof ConfirmModal>['$props']> = {}) {
  const modal = mount(ConfirmModal, { props: { title: 'Удалить?', ...props }, attachTo: document.body })
  await nextTick()
  return modal
}

describe('ConfirmModal', () => {
  it('starts on the way back, and hands over each answer without closing itself', async () => {
    const modal = await ask({ alternateText: 'Уйти' })
    expect(words()).toEqual(['Отмена', 'Подтвердить', 'Уйти'])
    expect(document.activeElement).toBe(buttons()[0])

    buttons().forEach((button) => button.click())
    press('Escape')
    // Two cancels: one from the first button, one from Escape. Each inner empty array is one event
    // without arguments.
    expect(modal.emitted()).toMatchObject({ cancel: [[], []], confirm: [[]], alternate: [[]] })
    expect(dialogs()).toHaveLength(1)
  })

  it('is left by a press beside the card, but not by one that began or ended in it', async () => {
    const modal = await ask()
    const scrim = card().parentElement!
    // Press and release are sent separately, to imitate a pointer dragged from one element to
    // another.
    const click = (from: Element, to: Element) => {
      from.dispatchEvent(new Event('pointerdown', { bubbles: true }))
      to.dispatchEvent(new Event('click', { bubbles: true }))
    }
    click(card(), card())
    click(card(), scrim)
    expect(modal.emitted('cancel')).toBeUndefined()
    // Only this pair both starts and ends on the scrim, so the count goes from none to one.
    click(scrim, scrim)
    expect(modal.emitted('cancel')).toHaveLength(1)
  })

  it('shuts every way out while busy, keeps the focus, and tells the error afterwards', async () => {
    const modal = await ask({ message: 'Навсегда.', danger: true })
    await modal.setProps({ busy: true })
    await nextTick()
    expect(words()).toEqual(['Отмена', 'Подождите…'])
    buttons().forEach((button) => button.click())
    press('Escape')
    card().parentElement!.click()
    expect(modal.emitted()).not.toHaveProperty('cancel')
    expect(modal.emitted()).not.toHaveProperty('confirm')
    expect(document.activeElement).toBe(buttons()[0])

    await modal.setProps({ busy: false, error: 'Ошибка удаления' })
    const described = card().getAttribute('aria-describedby')!.split(' ')
    // The ids are resolved to their texts in order: the message comes first, then the error.
    expect(described.map((id) => document.getElementById(id)?.textContent)).toEqual([
      'Навсегда.',
      'Ошибка удаления',
    ])
    // Without a message its id has to go too, which leaves the error's id alone and unchanged.
    await modal.setProps({ message: '' })
    expect(card().getAttribute('aria-describedby')).toBe(described[1])
  })

  it('leaves Escape to the upper of two', async () => {
    const lower = await ask()
    const upper = await ask()
    press('Escape')
    expect([lower.emitted('cancel'), upper.emitted('cancel')]).toEqual([undefined, [[]]])
    upper.unmount()
    await nextTick()
    press('Escape')
    expect(lower.emitted('cancel')).toHaveLength(1)
  })
})

it('explains every search mode, and warns of the one that is often wrong', async () => {
  const help = mount(SearchModeHelp, { attachTo: document.body })
  const trigger = help.get('button')
  // A triggered click doesn't move the focus, so it is set by hand; otherwise there would be no
  // place to return it to.
  trigger.element.focus()
  await trigger.trigger('click')
  const modes = [...card().querySelectorAll('li')]
  expect(modes.map((mode) => mode.querySelector('b')?.textContent)).toEqual(['Точный', 'Обычный', 'Широкий'])
  expect(modes.map((mode) => mode.textContent.includes('осторожно'))).toEqual([false, false, true])
  expect(modes[2]?.textContent).toContain(searchModes[2]?.warning)
  press('Escape')
  await nextTick()
  expect(dialogs()).toHaveLength(0)
  await nextTick()
  expect(document.activeElement).toBe(trigger.element)
})

it('hides a panel that its content closed before the browser showed it', async () => {
  const pop = mount(PopPanel, {
    props: { title: 'Модель' },
    slots: {
      button: () => h('button'),
      default: ({ close }: { close: () => void }) => h('i', { onVnodeMounted: close }),
    },
    attachTo: document.body,
  })
  const panel = pop.get<HTMLElement>('[popover]')
  const hide = (panel.element.hidePopover = vi.fn())
  await panel.trigger('beforetoggle', { newState: 'open' })
  // Forgets calls made during `beforetoggle`, so that the count below covers only the hiding done
  // once the panel is reported open.
  hide.mockClear()
  await panel.trigger('toggle', { newState: 'open' })
  expect(hide).toHaveBeenCalledOnce()
})
