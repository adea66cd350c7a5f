/*
 * Describes how a simulated run can end and picks the ending before the run starts. `ServerRun`
 * turns the chosen share of the target into a number of applications, and may still swap the
 * ending if the account's budget or the vacancies run out first. When the run ends, it applies the
 * ending's `changes` to the account.
 */
import { ACCOUNT_BUDGET, type HhAccount } from '../accounts/HhAccounts'

const HOUR_MS = 60 * 60 * 1000

export interface RunEnding {
  state:
    | 'done'
    | 'error'
    | 'failed'
    | 'cancelled'
    | 'session_expired'
    | 'no_resume'
    | 'hh_limit_paused'
    | 'daily_limit'
  message: string
  stopReason?: string
  /** What it does to the HH account. */
  changes?: (account: HhAccount, now: number) => void
}

export const CANCELLED: RunEnding = { state: 'cancelled', message: 'Остановлен пользователем' }
export const CAPTCHA_IGNORED: RunEnding = {
  state: 'failed',
  message: 'Капчу никто не ввёл, и запуск остановился',
  stopReason: 'hh_captcha_required',
}
export const SPENT: RunEnding = {
  state: 'daily_limit',
  message: `Этот аккаунт отправил ${ACCOUNT_BUDGET} откликов за сутки. Запусти снова, когда лимит освободится.`,
}
const FINISHED = 'Автоотклик завершен'
/**
 * `ServerRun` compares endings with this very object to decide whether to report `NOTHING_LEFT`
 * instead, so a copy with equal fields would not do.
 */
export const REACHED: RunEnding = { state: 'done', message: FINISHED, stopReason: 'target_reached' }
export const NOTHING_LEFT: RunEnding = { state: 'done', message: FINISHED, stopReason: 'end_of_listing' }

/** A word in the query makes a run end early, so that every end can be seen in the window. */
const BY_WORD: readonly (RunEnding & { word: RegExp })[] = [
  { word: /редк/i, ...NOTHING_LEFT },
  { word: /фильтр/i, state: 'done', message: FINISHED, stopReason: 'filtered' },
  { word: /ошибк/i, state: 'error', message: 'apply_upstream_error', stopReason: 'search_error' },
  { word: /сбой/i, state: 'failed', message: 'Сервер перезапустился' },
  {
    word: /сесси/i,
    state: 'session_expired',
    message: 'HH попросил войти заново',
    changes: (account) => (account.valid = false),
  },
  {
    word: /лимит/i,
    state: 'hh_limit_paused',
    message: 'HH временно ограничил отклики этого аккаунта.',
    // Here `now` is the moment the run ended, which may be earlier than the request that notices
    // it.
    changes: (account, now) => (account.pausedUntil = now + HOUR_MS),
  },
]

/** Returns how a run with this resume will end, and after which share of its target. */
export function plannedEnding(
  { resumes, resumesBlocked }: HhAccount,
  resume: string | null,
  query: string,
): { ending: RunEnding; share: number } {
  // Resume problems come before the words in the query. A share of 0 means the run ends without
  // processing a vacancy.
  if (!resumes.length || resumesBlocked)
    return { ending: { state: 'no_resume', message: 'На HH нет резюме' }, share: 0 }
  if (resume && !resumes.some(({ url }) => url === resume)) {
    const message = 'Выбранное резюме скрыто или удалено на HH. Выбери другое и запусти снова.'
    return { ending: { state: 'no_resume', message }, share: 0 }
  }
  // The first matching entry wins. With a target of 25, half is 12.5, which the run rounds up to
  // 13 applications.
  const early = BY_WORD.find(({ word }) => word.test(query))
  return early ? { ending: early, share: 0.5 } : { ending: REACHED, share: 1 }
}
