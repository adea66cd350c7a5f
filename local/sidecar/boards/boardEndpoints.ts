/*
 * Connects HTTP routes to the board sign-ins, the browser download and the user's HH accounts.
 * Account changes share one path: the body is checked, the account is looked up by the id in the
 * URL, the fields are merged in and the state is saved. Refusals are thrown, so a refused request
 * changes nothing. The blacklist from the service is kept in the user's state and serves as the
 * answer when a new one can't be had.
 */
import { oneLine } from '../../../shared/src/utils/oneLine'
import { flag, listOf, oneOf, text } from '../../shared/fields'
import type { Call, Router } from '../../shared/http'
import { callService } from '../account/serviceApi'
import { readBody, refuse } from '../body'
import type { Sidecar } from '../Sidecar'
import { activateHhAccount, BOARDS, type HhAccount } from '../state/UserState'
import type { BoardLogin } from './BoardLogin'
import type { BrowserInstall } from './BrowserInstall'

const MAX_COMPANIES = 200
const MAX_COMPANY_LENGTH = 200
const SERVICE_TIMEOUT_MS = 1500

/** Sign-ins to the job boards, the browser's download, and the HH accounts with their settings. */
export function boardEndpoints(
  routes: Router,
  sidecar: Sidecar,
  login: BoardLogin,
  install: BrowserInstall,
): void {
  // Each board gets its own pair of paths, such as `/hh-login/start` and `/hh-login/status`, while
  // all share one `BoardLogin`.
  for (const board of BOARDS) {
    routes
      .on('POST', `/${board}-login/start`, () => {
        login.start(board)
        return { ok: true }
      })
      .on('GET', `/${board}-login/status`, () => login.status(board))
  }

  // The id in the path is text, so ids are compared as strings: `7` finds account 7, but `07` gets
  // a 404.
  const accountOf = ({ params }: Call): HhAccount => {
    const account = sidecar.user.hhAccounts.find(({ id }) => String(id) === params.id)
    if (!account) throw refuse(404, 'account_not_found')
    return account
  }
  /** Saves settings of one account. */
  const store = (call: Call, fields: Partial<HhAccount>) => {
    // The fields were checked while the arguments were built, so a bad body is refused before an
    // unknown account is.
    Object.assign(accountOf(call), fields)
    sidecar.save()
    return { ok: true }
  }

  routes
    .on('POST', '/browser/install', () => ({ ok: true, started: install.start() }))
    .on('GET', '/browser/status', () => install.status)
    .on('GET', '/hh-accounts', () => ({ accounts: sidecar.userOrNull?.hhAccounts ?? [] }))
    .on('PUT', '/hh-accounts/:id/activate', (call) => {
      activateHhAccount(sidecar.user, accountOf(call))
      sidecar.save()
      return { ok: true }
    })
    .on('PUT', '/hh-accounts/:id/label', (call) => {
      const label = readBody(call, { label: text({ max: 100 }) }).label.trim()
      // The trimmed label goes back to the client, which can then show exactly what was stored.
      return { ...store(call, { label }), label }
    })
    .on('PUT', '/hh-accounts/:id/cover-letter', (call) =>
      store(
        call,
        hhLetter(readBody(call, { mode: oneOf('server', 'fixed', 'off'), fixed_cover_letter: text() })),
      ),
    )
    .on('PUT', '/hh-accounts/:id/questionnaire', (call) =>
      store(call, { answer_employer_questions: readBody(call, { enabled: flag() }).enabled }),
    )
    .on('PUT', '/hh-accounts/:id/blacklist', (call) => {
      const companies = cleanCompanies(readBody(call, { companies: listOf(text()) }).companies)
      return { ...store(call, { blacklisted_companies: companies }), companies }
    })
    .on('GET', '/hh-blacklist', async () => {
      const { user, session, apiOrigin } = sidecar
      const options = { token: session.token(), timeoutMs: SERVICE_TIMEOUT_MS }
      const answer = await callService(apiOrigin, '/agent/apply-config?platform=hh', options)
      const list = (answer?.body as { blacklist?: unknown } | undefined)?.blacklist
      // While the service can't be reached, the last known list is used.
      if (answer?.status === 200 && Array.isArray(list)) {
        // Entries that aren't strings are dropped. An empty list from the service is valid and
        // replaces the stored one.
        user.serverBlacklist = list.filter((name): name is string => typeof name === 'string')
        sidecar.save()
      }
      return { companies: user.serverBlacklist }
    })
}

/**
 * Maps the request's names to the account's fields. Blank text is refused only in `fixed` mode;
 * the other modes store the text as sent, even when it is empty.
 */
function hhLetter(letter: { mode: HhAccount['cover_letter_mode']; fixed_cover_letter: string }) {
  const { mode, fixed_cover_letter: fixed } = letter
  if (mode === 'fixed' && !fixed.trim()) throw refuse(422, 'empty_cover_letter')
  return { cover_letter_mode: mode, fixed_cover_letter: fixed }
}

/** Trims the names and removes duplicates. */
function cleanCompanies(names: string[]): string[] {
  // Keys are lower-case names and values the spelling that came first, so "Ромашка" followed by
  // "РОМАШКА" leaves "Ромашка". A Map also keeps the user's order.
  const clean = new Map<string, string>()
  for (const name of names.map(oneLine)) {
    // One name that is too long refuses the whole list instead of being cut or skipped.
    if (name.length > MAX_COMPANY_LENGTH) throw refuse(400, 'blacklist_company_too_long')
    const key = name.toLocaleLowerCase('ru')
    if (name && !clean.has(key)) clean.set(key, name)
  }
  // Counted after duplicates and blank names are gone: 230 names with 40 repeats make 190 and
  // pass.
  if (clean.size > MAX_COMPANIES) throw refuse(400, 'blacklist_too_many_companies')
  return [...clean.values()]
}
