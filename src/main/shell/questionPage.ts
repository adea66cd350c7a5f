import type { MessageBoxOptions } from './types'

/** The few things of the page that the script touches; the project's own types for Node know no page. */
interface PageElement {
  textContent: string
  className: string
  append(...parts: PageElement[]): void
  focus(): void
  addEventListener(name: 'click', listener: () => void): void
}
declare const document: {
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

declare const answerQuestion: (id: string) => void

/** Asks and answers through the host's binding. Source text, as the bridge's scripts are. */
function questionScript({ message, detail = '', buttons, defaultId, cancelId }: MessageBoxOptions): void {
  const element = (tag: string, text: string, ...parts: PageElement[]) => {
    const made = document.createElement(tag)
    made.textContent = text
    made.append(...parts)
    return made
  }
  const choices = buttons.map((label, id) => {
    const button = element('button', label)
    if (id === defaultId) button.className = 'default'
    button.addEventListener('click', () => answerQuestion(String(id)))
    return button
  })
  document.body.append(element('h1', message), element('p', detail), element('footer', '', ...choices))
  choices[defaultId]?.focus()
  window.addEventListener('keydown', ({ key }) => {
    if (key === 'Escape') answerQuestion(String(cancelId))
  })
}

/** A page that asks a question and gives the pressed button's index to the binding `answerQuestion`. */
export function questionPage(title: string, question: MessageBoxOptions): string {
  // No text of the question may end the script early.
  const setup = JSON.stringify(question).replaceAll('<', '\\u003c')
  return `<!doctype html><html lang="ru"><meta charset="utf-8"><title>${title}</title><style>${STYLE}</style>
<body><script>(${questionScript.toString()})(${setup})</script>`
}
