import type { MessageBoxOptions } from './types'

/** The browser types that the script uses. They are declared here because the host is compiled without them. */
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

declare const onButtonClick: (id: string) => void

/** Builds the message box and passes the clicked button to the host. It runs in the page, as source text. */
function messageBoxScript({ message, detail = '', buttons, defaultId, cancelId }: MessageBoxOptions): void {
  const element = (tag: string, text: string, ...parts: PageElement[]) => {
    const made = document.createElement(tag)
    made.textContent = text
    made.append(...parts)
    return made
  }
  const choices = buttons.map((label, id) => {
    const button = element('button', label)
    if (id === defaultId) button.className = 'default'
    button.addEventListener('click', () => onButtonClick(String(id)))
    return button
  })
  document.body.append(element('h1', message), element('p', detail), element('footer', '', ...choices))
  choices[defaultId]?.focus()
  window.addEventListener('keydown', ({ key }) => {
    if (key === 'Escape') onButtonClick(String(cancelId))
  })
}

/**
 * Returns a page that shows a message box. It passes the index of the clicked button to the binding
 * `onButtonClick`.
 */
export function messageBoxPage(title: string, options: MessageBoxOptions): string {
  // A `</script>` in the message must not end the script.
  const setup = JSON.stringify(options).replaceAll('<', '\\u003c')
  return `<!doctype html><html lang="ru"><meta charset="utf-8"><title>${title}</title><style>${STYLE}</style>
<body><script>(${messageBoxScript.toString()})(${setup})</script>`
}
