/*
 * Sends synthetic mouse and key events through the window-wide guards and checks which of them
 * still take effect. The guards are installed once and keep their memory of the last press from
 * test to test, and elements from `add` stay in the page. Each sequence therefore begins with a
 * new first press, which replaces what the guards remember. Where a test looks at the result of
 * `dispatchEvent`, false means that a guard has called `preventDefault`.
 */
import { beforeAll, expect, it } from 'vitest'
import { guardPresses } from './guardPresses'

beforeAll(guardPresses)

function add(html: string): Element {
  document.body.insertAdjacentHTML('beforeend', html)
  return document.body.lastElementChild!
}

it.each([
  ['on the same button', '<button>Найти</button>', false],
  ['on what has come to its place', '<button>Удалить</button><button>Удалить</button>', false],
  ['beside a dialog that has just opened', '<button>Удалить</button><div class="backdrop"></div>', false],
  ['on a button for repeated clicks', '<button data-repeats>+</button>', true],
])('takes the second click of a double click only where it is meant: %s', (_place, html, counts) => {
  const elements = add(`<div>${html}</div>`).children
  // With a single child both names stand for the same button.
  const [first, second] = [elements[0]!, elements[elements.length - 1]!]
  let clicks = 0
  second.addEventListener('click', () => clicks++)
  /** `count` is how many clicks the browser has counted at this place. */
  const click = (target: Element, count: number) => {
    const before = clicks
    // The guard decides on `mousedown` and drops the `click` that follows, so both are sent in
    // this order.
    for (const name of ['mousedown', 'click'])
      target.dispatchEvent(new MouseEvent(name, { detail: count, bubbles: true, cancelable: true }))
    return clicks > before
  }
  click(first, 1)
  expect(click(second, 2)).toBe(counts)
  // Neither a script's click nor one at another place is part of a double click.
  expect(click(second, 0)).toBe(true)
  expect(click(second, 1)).toBe(true)
})

it('leaves the focus where the first click has put it, and lets a double click select a word', () => {
  const [button, text] = [add('<button>Вставить текст</button>'), add('<p>Текст</p>')]
  const press = (target: Element, detail: number) =>
    target.dispatchEvent(new MouseEvent('mousedown', { detail, bubbles: true, cancelable: true }))
  press(button, 1)
  expect(press(text, 2)).toBe(false)
  // A paragraph isn't a control, so the guard remembers null as the first one. The second press
  // finds null again, which counts as the same place, and the browser may select the word.
  press(text, 1)
  expect(press(text, 2)).toBe(true)
})

it.each([
  ['impatient', '<button aria-busy="true">Останавливаем…</button>'],
  ['who double-clicks slowly', '<button data-guards-next>Запустить</button>'],
])('takes no click of somebody %s for the button that comes next', (_who, html) => {
  const [first, next] = [add(html), add('<button>Остановить</button>')]
  let stopped = 0
  next.addEventListener('click', () => stopped++)
  const click = (target: Element, time: number, x = 0) => {
    for (const name of ['mousedown', 'click']) {
      // `detail` stays 1, as for clicks too slow to be counted as a double click. Only time and
      // distance can then link them.
      const event = new MouseEvent(name, { detail: 1, clientX: x, bubbles: true })
      // `timeStamp` is read-only, so a property of the event itself has to hide the inherited one.
      target.dispatchEvent(Object.defineProperty(event, 'timeStamp', { value: time }))
    }
    return stopped
  }
  click(first, 0)
  // 600 ms later at the same point is within the limits of 1000 ms and 8 px, so the click is
  // dropped.
  expect(click(next, 600)).toBe(0)
  click(first, 5000)
  // Soon enough, but 40 px away.
  expect(click(next, 5100, 40)).toBe(1)
  click(first, 9000)
  // At the same point, but 2000 ms later.
  expect(click(next, 11_000)).toBe(2)
})

it('lets a held key write, but press nothing again and nothing else', () => {
  const [button, line, text] = [add('<button></button>'), add('<input>'), add('<textarea></textarea>')]
  const acts = (name: string, key: string, target: Element, more: KeyboardEventInit = {}) =>
    target.dispatchEvent(new KeyboardEvent(name, { key, bubbles: true, cancelable: true, ...more }))
  const repeats = (key: string, target: Element, more: KeyboardEventInit = {}) =>
    acts('keydown', key, target, { ...more, repeat: true })

  expect(acts('keydown', 'Enter', button)).toBe(true)
  expect(repeats('Enter', button)).toBe(false)
  expect(repeats('Enter', text)).toBe(false)
  // The key went down on the button, which has moved the focus: the same press doesn't reach the text.
  expect(acts('keypress', 'Enter', text)).toBe(false)

  // A keydown that isn't a repeat makes the text area the place of the present press. Without it
  // the repeats below would be dropped for having begun elsewhere.
  acts('keydown', 'Enter', text)
  expect(repeats('Enter', text)).toBe(true)
  expect(repeats('Enter', text, { ctrlKey: true })).toBe(false)
  acts('keydown', 'Enter', line)
  // Enter begins no new line in an `<input>`, so holding it is dropped even where it went down.
  expect(repeats('Enter', line)).toBe(false)
  acts('keydown', ' ', line)
  expect(repeats(' ', line)).toBe(true)
  // Space may repeat, but only on the element where it went down, here the input.
  expect(repeats(' ', button)).toBe(false)
  expect(repeats('ArrowDown', button)).toBe(true)
})
