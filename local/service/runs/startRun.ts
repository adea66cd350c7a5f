/*
 * Decides whether a person may start a run, and if so replaces `person.run` with a new one. The
 * checks go from the account to the running run to the budget, and the first that fails is
 * returned as a value, not thrown.
 */
import { ACCOUNT_BUDGET, type HhAccount } from '../accounts/HhAccounts'
import type { Clock } from '../clock'
import type { Person } from '../people'
import { type RunSeed, ServerRun } from './ServerRun'

/** Starts a run, or returns the service's refusal. */
export function startRun(
  person: Person,
  clock: Clock,
  seed: RunSeed,
  account: HhAccount | null = person.hhAccounts.active,
) {
  if (!account) return { ok: false, error: 'no_session', message: 'Сначала подключи аккаунт HH.' }
  if (!account.valid) return { ok: false, error: 'session_expired', message: 'Войди в аккаунт HH заново.' }
  // A pause that ends exactly now, or has ended, no longer blocks.
  if (account.pausedUntil && account.pausedUntil > clock.now()) {
    return {
      ok: false,
      error: 'hh_limit_paused',
      message: 'HH ограничил отклики этого аккаунта.',
      paused_until: new Date(account.pausedUntil).toISOString(),
      hh_session_id: account.id,
    }
  }
  if (person.run?.alive) return { ok: false, error: 'already_active', message: 'Автоотклик уже идёт.' }
  if (account.used >= ACCOUNT_BUDGET) {
    const message = `Лимит Zelvora на этом аккаунте исчерпан: ${ACCOUNT_BUDGET} откликов за 24 часа.`
    return { ok: false, error: 'daily_limit', message }
  }
  // Has to come before `person.run` is replaced, or the last run's report would be lost.
  person.earlierReport = person.run?.report() ?? person.earlierReport
  // Settings in the seed are spread last, so they win over the stored AI filter choice.
  const settings = { aiFilter: !person.settings.ignore_ai_cover_letter_filter, ...seed.settings }
  person.run = new ServerRun(clock, account, person.applications, { ...seed, settings })
  return { ok: true }
}
