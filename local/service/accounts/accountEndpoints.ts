/*
 * Answers the window's requests about a user's linked HH accounts: listing, activating, renaming
 * and unlinking them, and reading their resumes. The handlers get the signed-in person and change
 * that person's `hhAccounts` directly. Activating or unlinking an account can also cancel the
 * person's server run, because such a run belongs to one account.
 */
import { optional, text } from '../../shared/fields'
import type { Clock } from '../clock'
import { type Endpoint, endpoint, refuse } from '../http/endpoint'
import type { Person } from '../people'
import { ACCOUNT_BUDGET, type HhAccount } from './HhAccounts'

const HOUR_MS = 60 * 60 * 1000

/** An account's pause and remaining applications, as the window reads them. */
export function accountLimits(account: HhAccount, clock: Clock) {
  const { pausedUntil, used, resetAt } = account
  const iso = (time: number) => new Date(time).toISOString()
  // A pause that is over is still reported, with `recovered_at` filled. For a pause until 15:00,
  // 14:20 gives `is_paused: true` and no recovery, and from 15:00 on it gives false and 15:00. The
  // time of detection isn't stored but set one hour before the end.
  return {
    apply_limit: pausedUntil
      ? {
          is_paused: pausedUntil > clock.now(),
          paused_until: iso(pausedUntil),
          detected_at: iso(pausedUntil - HOUR_MS),
          recovered_at: pausedUntil > clock.now() ? null : iso(pausedUntil),
        }
      : null,
    apply_budget: {
      used,
      limit: ACCOUNT_BUDGET,
      remaining: ACCOUNT_BUDGET - used,
      window_hours: 24,
      reset_at: resetAt && iso(resetAt),
    },
  }
}

function accountOf(person: Person, id: string | undefined): HhAccount {
  // Searches this person's accounts only, so someone else's id gives 404 as well. A missing or
  // non-numeric id becomes NaN, which equals no id.
  const account = person.hhAccounts.byId(Number(id))
  if (!account) throw refuse(404, 'hh_session_not_found', 'Этот аккаунт уже отвязан.')
  return account
}

/** The account with the id `hh_session_id`, or the active one when no id is given. */
export function chosenAccount(person: Person, id: string | undefined): HhAccount | null {
  // An unknown id throws 404 instead of falling back to the active account. Null means that no
  // account is active.
  return id === undefined ? person.hhAccounts.active : accountOf(person, id)
}

/** The user's HH accounts and their resumes. */
export function accountEndpoints(clock: Clock): Endpoint[] {
  return [
    endpoint('GET /hh/sessions', {
      answer: (_, { hhAccounts }) => ({
        items: hhAccounts.all.map((account) => ({
          id: account.id,
          label: account.label,
          hh_email: account.identity,
          display_name: account.displayName,
          is_active: account === hhAccounts.active,
          is_valid: account.valid,
          duplicate_of: account.duplicateOf,
          ...accountLimits(account, clock),
        })),
      }),
    }),
    endpoint('PUT /hh/sessions/:id/activate', {
      answer: ({ params }, person) => {
        const account = accountOf(person, params.id)
        if (!account.valid) throw refuse(409, 'session_expired', 'Сначала войди в этот аккаунт заново.')
        // Has to come before `activate`, which would make the two equal. Activating the account
        // that is already active leaves its run alone.
        if (account !== person.hhAccounts.active) person.run?.cancel()
        person.hhAccounts.activate(account)
        return { ok: true }
      },
    }),
    endpoint('PUT /hh/sessions/:id/label', {
      body: { label: text({ max: 50 }) },
      answer: ({ params, body }, person) => {
        accountOf(person, params.id).label = body.label.trim()
        return { ok: true }
      },
    }),
    endpoint('DELETE /hh/sessions/:id', {
      answer: ({ params }, person) => {
        const account = accountOf(person, params.id)
        // A run on another account goes on.
        if (person.run?.accountId === account.id) person.run.cancel()
        // If this was the active account, the next valid one takes over, or none.
        person.hhAccounts.remove(account)
        return { ok: true }
      },
    }),
    endpoint('GET /resumes', {
      query: { hh_session_id: optional(text()) },
      answer: ({ query }, person) => {
        const account = chosenAccount(person, query.hh_session_id)
        // Covers both no account and an expired one; the reason tells them apart.
        if (!account?.valid) {
          const error = account ? 'Сессия HH истекла — войди заново.' : 'Аккаунт HH не подключён.'
          return { ok: false, items: [], error, reason: account ? 'session_expired' : 'no_session' }
        }
        const { resumes, resumesBlocked } = account
        // From here on `ok` is true, even when the list is empty, because the session itself
        // works. A block is checked first, so a blocked account reports `blocked` whether or not
        // it has resumes.
        return {
          ok: true,
          items: resumesBlocked ? [] : resumes.map(({ url, title }) => ({ url, title })),
          ...(resumesBlocked
            ? { reason: 'blocked', error: 'Резюме заблокировано на HH: подтверди в нём опыт работы.' }
            : resumes.length
              ? { reason: null, error: null }
              : { reason: 'empty', error: 'На HH нет резюме.' }),
          hh_resumes_url: 'https://hh.ru/applicant/resumes',
        }
      },
    }),
  ]
}
