/*
 * Builds a JavaScript expression that shows a question in an empty page and yields a promise of
 * the chosen button's index. `questionSource` turns `questionScript` into text and calls it with
 * the options and `STYLE` as JSON. In the page, the script adds the elements and waits for a click
 * or Escape; the first answer settles the promise, and later ones change nothing.
 */
import type { MessageBoxOptions } from './types'

/** The few things of the page that the script touches; the project's own types for Node know no page. */
interface PageElement {
  textContent: string
  className: string
  lang: string
  append(...parts: PageElement[]): void
  focus(): void
  addEventListener(name: 'click', listener: () => void): void
}
declare const document: {
  documentElement: PageElement
  body: PageElement
  createElement(tag: string): PageElement
}
declare const window: {
  addEventListener(name: 'keydown', listener: (event: { key: string }) => void): void
}

const STYLE = `
  :root { color-scheme: light dark; font: 15px/1.5 system-ui, sans-serif }
  body { margin: 0; padding: 24px; display: flex; flex-direction: column; gap: 8px; min-height: 100vh; box-sizing: border-box }
  h1 { margin: 0; font-size: 17px; line-height: 1.35 }
  p { margin: 0; opacity: 0.75 }
  footer { margin-top: auto; padding-top: 16px; display: flex; flex-wrap: wrap; justify-content: flex-end; gap: 8px }
  button { font: inherit; padding: 7px 16px; border-radius: 8px; border: 1px solid color-mix(in srgb, currentColor 30%, transparent); background: none }
  button.default { background: #2563eb; border-color: #2563eb; color: white }
  button:focus-visible { outline: 2px solid #2563eb; outline-offset: 2px }
`

/** Fills an empty page with a question and answers the index of the pressed button. Source text, as the bridge's scripts are. */
export function questionScript(options: MessageBoxOptions & { style: string }): Promise<number> {
  return new Promise((resolve) => {
    const element = (tag: string, text = '', ...parts: PageElement[]) => {
      const made = document.createElement(tag)
      // Setting `textContent` replaces all children, so it has to come before `append`. A missing
      // `detail` arrives as undefined and becomes the default ''.
      made.textContent = text
      made.append(...parts)
      return made
    }
    const buttons = options.buttons.map((label, id) => {
      const button = element('button', label)
      if (id === options.defaultId) button.className = 'default'
      button.addEventListener('click', () => resolve(id))
      return button
    })
    document.documentElement.lang = 'ru'
    document.body.append(
      element('style', options.style),
      element('h1', options.message),
      element('p', options.detail),
      element('footer', '', ...buttons),
    )
    // An element can take the focus only once it is in the document, so this follows `append`. An
    // index without a button, such as 2 with two buttons, focuses nothing.
    buttons[options.defaultId]?.focus()
    window.addEventListener('keydown', ({ key }) => {
      if (key === 'Escape') resolve(options.cancelId)
    })
  })
}

/**
 * Only the function's own text reaches the page, where this module's constants don't exist, so
 * `STYLE` travels inside the argument.
 */
export const questionSource = (options: MessageBoxOptions) =>
  `(${questionScript.toString()})(${JSON.stringify({ ...options, style: STYLE })})`
