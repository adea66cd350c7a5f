/*
 * Builds small HTML pages out of strings and sends them. The helpers return fragments, which
 * callers join into the body that `sendPage` wraps in a complete document; `formValue` reads back
 * what such a form posts. Plain text is escaped where a helper puts it into markup, while finished
 * fragments pass through unchanged, so nothing is escaped twice.
 */
import { escapeHtml } from '../../shared/escapeHtml'
import { type Call, HANDLED } from '../../shared/http'
import type { Person } from '../people'

/** The building blocks of the pages that open in the system browser. */

const STYLE = `
  :root { color-scheme: light dark; font: 16px/1.5 Inter, system-ui, sans-serif }
  body { min-height: 100vh; margin: 0; display: grid; place-items: center; background: light-dark(#f0f9ff, #071a26) }
  main { width: min(400px, 100vw - 32px); padding: 32px; border-radius: 20px; box-sizing: border-box;
    background: light-dark(#fff, #0d2636); box-shadow: 0 12px 32px -12px rgb(3 105 161 / .35) }
  h1 { margin: 0 0 8px; font-size: 22px }
  p { margin: 0 0 16px; opacity: .8 }
  input[name=resume] { width: 100%; box-sizing: border-box; padding: 10px; font: inherit }
  output, input[name=user_code] { display: block; width: 100%; box-sizing: border-box; margin: 0 0 20px; border: 0;
    font-family: inherit; font-size: 34px; font-weight: 600; letter-spacing: .2em; text-align: center; background: none; color: inherit }
  input[name=user_code] { border-bottom: 2px solid #0369a1; text-transform: uppercase }
  label { display: flex; gap: 10px; padding: 10px 0 }
  button { width: 100%; padding: 12px; margin-top: 12px; border: 0; border-radius: 12px; font: inherit; font-weight: 600;
    color: #fff; background: #0369a1; cursor: pointer }
  button + button { color: inherit; background: none }`

/**
 * `title` is text and gets escaped, but `body` is markup and goes in as it stands. Whatever text
 * it holds must be escaped beforehand, for example by `paragraph`.
 */
export function sendPage({ response }: Call, title: string, body: string, status = 200): typeof HANDLED {
  // The policy blocks scripts, images and frames around the page. Inline styles have to stay
  // allowed, or the `<style>` element would have no effect.
  response.writeHead(status, {
    'Content-Type': 'text/html; charset=utf-8',
    'Content-Security-Policy': "default-src 'none'; style-src 'unsafe-inline'; frame-ancestors 'none'",
  })
  response.end(`<!doctype html><html lang="ru"><meta charset="utf-8"><title>${escapeHtml(title)} — Zelvora</title>
<meta name="viewport" content="width=device-width"><style>${STYLE}</style><main><h1>${escapeHtml(title)}</h1>${body}</main></html>`)
  return HANDLED
}

export function redirect({ response }: Call, address: string): typeof HANDLED {
  // With 303 the browser fetches the new address by GET, even after a POST, so reloading the
  // target doesn't send the form again.
  response.writeHead(303, { Location: address }).end()
  return HANDLED
}

export const paragraph = (text: string) => `<p>${escapeHtml(text)}</p>`

/** The value of a form field, or an empty text. */
export function formValue({ body }: Call, name: string): string {
  // The body may be missing, and a field may hold something other than a string; both give an
  // empty text.
  const value = (body as Record<string, unknown> | undefined)?.[name]
  return typeof value === 'string' ? value : ''
}

/** Radio buttons for the field `account`, whose value is a user's id. */
export function accountChoice(people: readonly Person[]): string {
  const options = people.map(({ id, email, username }, index) => {
    // The first person is preselected, so the form sends an account even if the user touches
    // nothing.
    const checked = index === 0 ? ' checked' : ''
    // Someone with id 7 and neither email nor username appears as “№ 7”.
    const name = escapeHtml(email ?? username ?? `№ ${id}`)
    return `<label><input type="radio" name="account" value="${id}"${checked}>${name}</label>`
  })
  return options.join('')
}

/** A form whose buttons send different values of one field. The first button looks like the main one. */
export function buttonForm(
  action: string,
  hidden: Record<string, string>,
  field: string,
  buttons: [value: string, label: string][],
  inner = '',
): string {
  const fields = Object.entries(hidden).map(
    ([name, value]) => `<input type="hidden" name="${escapeHtml(name)}" value="${escapeHtml(value)}">`,
  )
  // The browser submits only the pressed button's value. `field` goes in unescaped, as a fixed
  // name from the code.
  const rows = buttons.map(
    ([value, label]) => `<button name="${field}" value="${escapeHtml(value)}">${escapeHtml(label)}</button>`,
  )
  // `inner` is markup too and comes before the buttons.
  return `<form method="post" action="${escapeHtml(action)}">${inner}${fields.join('')}${rows.join('')}</form>`
}
