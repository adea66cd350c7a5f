/*
 * Builds HTML as plain strings and writes it straight to the response. `confirmForm` and
 * `paragraph` make escaped fragments, which a caller joins into the body for `sendPage`.
 * `sendPage` and `redirect` both end the response and return `HANDLED`, so nothing may be written
 * after them.
 */
import { type Call, HANDLED } from '../../shared/http'
import type { Person } from '../people'

/** The service's own small web pages: what opens in the system browser during a sign-in. */

const STYLE = `
  :root { color-scheme: light dark; font: 16px/1.5 Inter, system-ui, sans-serif }
  body { min-height: 100vh; margin: 0; display: grid; place-items: center; background: light-dark(#f0f9ff, #071a26) }
  main { width: min(400px, 100vw - 32px); padding: 32px; border-radius: 20px; box-sizing: border-box;
    background: light-dark(#fff, #0d2636); box-shadow: 0 12px 32px -12px rgb(3 105 161 / .35) }
  h1 { margin: 0 0 8px; font-size: 22px }
  p { margin: 0 0 16px; opacity: .8 }
  output, input[name=user_code] { display: block; width: 100%; box-sizing: border-box; margin: 0 0 20px; border: 0;
    font: 600 34px/1.4 inherit; letter-spacing: .2em; text-align: center; background: none; color: inherit }
  input[name=user_code] { border-bottom: 2px solid #0369a1; text-transform: uppercase }
  label { display: flex; gap: 10px; padding: 10px 0 }
  button { width: 100%; padding: 12px; margin-top: 12px; border: 0; border-radius: 12px; font: 600 16px inherit;
    color: #fff; background: #0369a1; cursor: pointer }
  button[value=decline] { color: inherit; background: none }`

const ESCAPES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }
/**
 * Replaces all signs in one pass, so the & of a new `&lt;` is not escaped again. Single quotes
 * stay as they are, so attributes must use double quotes.
 */
const escape = (text: string) => text.replaceAll(/[&<>"]/g, (sign) => ESCAPES[sign] ?? sign)

/**
 * Escapes the title but inserts `body` as it is, so callers must escape whatever they put in it.
 * The policy allows inline styles and blocks scripts and images; `default-src` does not cover form
 * targets, so forms still post.
 */
export function sendPage({ response }: Call, title: string, body: string, status = 200): typeof HANDLED {
  response.writeHead(status, {
    'Content-Type': 'text/html; charset=utf-8',
    'Content-Security-Policy': "default-src 'none'; style-src 'unsafe-inline'; frame-ancestors 'none'",
  })
  response.end(`<!doctype html><html lang="ru"><meta charset="utf-8"><title>${escape(title)} — Zelvora</title>
<meta name="viewport" content="width=device-width"><style>${STYLE}</style><main><h1>${escape(title)}</h1>${body}</main></html>`)
  return HANDLED
}

/**
 * Status 303 makes the browser fetch the address with GET, even after a posted form.
 */
export function redirect({ response }: Call, address: string): typeof HANDLED {
  response.writeHead(303, { Location: address }).end()
  return HANDLED
}

export const paragraph = (text: string) => `<p>${escape(text)}</p>`

/**
 * The first person is preselected, so the form sends an account even if the user touches nothing.
 * Without people there is no choice at all.
 */
function accountChoice(people: readonly Person[]): string {
  return people
    .map((person, index) => {
      const name = escape(person.email ?? person.username ?? `№ ${person.id}`)
      const checked = index === 0 ? ' checked' : ''
      return `<label><input type="radio" name="account" value="${person.id}"${checked}>${name}</label>`
    })
    .join('')
}

export function confirmForm(options: {
  action: string
  /** The code from the address; the person types it when there was none. */
  userCode?: string | null
  hidden?: Record<string, string>
  people: readonly Person[]
}): string {
  const { action, userCode, hidden = {}, people } = options
  // Undefined leaves the code out, for sign-ins that have none. Null or an empty string gives a
  // field to type in, whose 12 characters leave room for the spaces and hyphens that `decide`
  // strips. Any other code is shown and sent along in a hidden field.
  const code =
    userCode === undefined
      ? ''
      : userCode
        ? `<output>${escape(userCode)}</output><input type="hidden" name="user_code" value="${escape(userCode)}">`
        : '<input name="user_code" required maxlength="12" autofocus aria-label="Код запроса">'
  const fields = Object.entries(hidden).map(
    ([name, value]) => `<input type="hidden" name="${escape(name)}" value="${escape(value)}">`,
  )
  // Both buttons share a name, and only the pressed one is sent. `formnovalidate` lets the user
  // decline without filling in the required code.
  return `<form method="post" action="${escape(action)}">${code}${fields.join('')}${accountChoice(people)}
<button name="decision" value="approve">Подтвердить вход</button>
<button name="decision" value="decline" formnovalidate>Это не я</button></form>`
}
