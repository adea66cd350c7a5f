import { beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { guardPresses } from './guardPresses'

let log: string[] = []

beforeAll(guardPresses)
beforeEach(() => {
  log = []
  document.body.innerHTML = ''
})

/** A control that is logged when it is clicked, and then changes. */
function add(html: string, change?: (control: Element) => void): Element {
  document.body.insertAdjacentHTML('beforeend', html)
  const control = document.body.lastElementChild!
  control.addEventListener('click', () => {
    log.push(control.id)
    change?.(control)
  })
  return control
}

/** `count` is how many clicks the browser has counted at this place. */
function click(target: Element, count: number) {
  for (const name of ['mousedown', 'click'])
    target.dispatchEvent(new MouseEvent(name, { detail: count, bubbles: true, cancelable: true }))
}

describe('the second click of a double click', () => {
  it.each<[string, string, ((control: Element) => void) | undefined, number]>([
    ['counts on what stays the same', '<button>+</button>', undefined, 2],
    ['opens no link twice', '<a href="#x">Вакансия</a>', undefined, 1],
    ['stops nothing', '<button>Начать</button>', (it) => (it.textContent = 'Остановить'), 1],
    [
      'doesn’t take back a choice',
      '<button aria-pressed="false"></button>',
      (it) => it.setAttribute('aria-pressed', 'true'),
      1,
    ],
  ])('%s', (_name, html, change, times) => {
    const control = add(html, change)
    click(control, 1)
    click(control, 2)
    expect(log).toHaveLength(times)
    click(control, 1)
    expect(log).toHaveLength(times + 1)
  })

  it('presses nothing that has come to the place of the first', () => {
    const [a, b] = [add('<button id="a">Удалить</button>'), add('<button id="b">Удалить</button>')]
    click(a, 1)
    click(b, 2)
    expect(log).toEqual(['a'])
    // What a script or the keyboard clicks is no part of it, and neither is a click at another place.
    b.dispatchEvent(new MouseEvent('click', { bubbles: true }))
    click(b, 1)
    expect(log).toEqual(['a', 'b', 'b'])
  })
})

it('lets a held key write, but press nothing again and nothing else', () => {
  const [button, line, text] = [add('<button></button>'), add('<input>'), add('<textarea></textarea>')]
  const acts = (name: string, key: string, target: Element, more: KeyboardEventInit = {}) =>
    target.dispatchEvent(new KeyboardEvent(name, { key, bubbles: true, cancelable: true, ...more }))
  const repeats = (key: string, target: Element, more: KeyboardEventInit = {}) =>
    acts('keydown', key, target, { ...more, repeat: true })

  expect(acts('keydown', 'Enter', button)).toBe(true)
  expect([repeats('Enter', button), repeats('Enter', text), repeats('ArrowDown', line)]).toEqual([
    false,
    false,
    true,
  ])
  // The key went down on the button, which has moved the focus: the same press doesn't reach the text.
  expect(acts('keypress', 'Enter', text)).toBe(false)

  acts('keydown', 'Enter', text)
  expect([repeats('Enter', text), repeats('Enter', text, { ctrlKey: true })]).toEqual([true, false])
  acts('keydown', 'Enter', line)
  expect(repeats('Enter', line)).toBe(false)
  acts('keydown', ' ', line)
  expect([repeats(' ', line), repeats(' ', button)]).toEqual([true, false])
})
