/*
 * Turns a title and a `PageContent` into a complete HTML page without scripts or outside
 * resources. Text from callers is escaped on its way into the markup, so callers pass plain text,
 * not HTML.
 */
import { escapeHtml } from '../../shared/escapeHtml'

export interface PageContent {
  text: string
  /** An error message about the last input. */
  problem?: string
  fields?: { name: string; label: string; value?: string; hint?: string }[]
  /** The clicked button's value is sent as `act`. */
  buttons?: { value: string; label: string }[]
  /** Whether the page reloads itself every two seconds. */
  refreshes?: boolean
}

/**
 * Placed inside the page because the policy that `sendPage` sets allows inline styles and no other
 * source. It is inserted unescaped, so it must stay a constant.
 */
const STYLE = `
  :root { color-scheme: light dark; font: 16px/1.5 system-ui, sans-serif; }
  body { max-width: 22rem; margin: 12vh auto; padding: 0 1.5rem; }
  h1 { font-size: 1.4rem; }
  label { display: block; margin: 1rem 0; }
  input, button { font: inherit; box-sizing: border-box; width: 100%; padding: .6rem .8rem; border-radius: .5rem; }
  input { border: 1px solid #8888; margin-top: .25rem; }
  button { border: 0; margin-top: .75rem; background: #2f6f5e; color: #fff; cursor: pointer; }
  button + button { background: none; color: inherit; border: 1px solid #8888; }
  p { white-space: pre-line; }
  small { opacity: .75; }
  [role=alert] { color: #c0392b; }
`

/** The HTML of a simulated job board's page. */
export function boardPage(title: string, content: PageContent): string {
  const { text, problem, fields = [], buttons = [], refreshes } = content
  // Escaping also covers quotes' place in attributes: `name` and `value` must not end the
  // attribute early.
  const inputs = fields.map(
    ({ name, label, value = '', hint }) =>
      `<label>${escapeHtml(label)}<input name="${escapeHtml(name)}" value="${escapeHtml(value)}" autocomplete="off" autofocus>
       ${hint ? `<small>${escapeHtml(hint)}</small>` : ''}</label>`,
  )
  // Order matters: pressing Enter in a field submits the form with the first button's value.
  const actions = buttons.map(
    ({ value, label }) => `<button name="act" value="${escapeHtml(value)}">${escapeHtml(label)}</button>`,
  )
  // The form has no `action`, so it posts to the page's own URL, where `BoardWindows` finds the
  // window by its secret.
  return `<!doctype html><html lang="ru"><meta charset="utf-8">
${refreshes ? '<meta http-equiv="refresh" content="2">' : ''}<title>${escapeHtml(title)}</title>
<style>${STYLE}</style><h1>${escapeHtml(title)}</h1><p>${escapeHtml(text)}</p>
${problem ? `<p role="alert">${escapeHtml(problem)}</p>` : ''}
<form method="post">${inputs.join('')}${actions.join('')}</form></html>`
}
