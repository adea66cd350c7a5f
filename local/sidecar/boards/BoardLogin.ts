/*
 * Runs a job board sign-in through a form in a separate window, one at a time. Starting claims the
 * sidecar's shared `browserUse`. A submitted form, a closed window and outside callers all end in
 * `finish`, which records the outcome, stores the session, releases the browser and then calls
 * `#onFree`. `status` reports that outcome until the same board's next sign-in starts.
 */
import { refuse } from '../body'
import type { Sidecar } from '../Sidecar'
import { activateHhAccount, type Board, BOARD_NAME, newHhAccount, type UserState } from '../state/UserState'
import type { BoardWindow } from './BoardWindows'

const REFUSED_CODE = '0000'

type Outcome = { ok: true } | { ok: false; error: 'rejected' | 'closed' }

/** Opens a window in which the user signs in to a job board. */
export class BoardLogin {
  readonly #sidecar: Sidecar
  readonly #onFree: () => void
  readonly #last: Partial<Record<Board, Outcome>> = {}
  #open: { board: Board; window: BoardWindow } | null = null

  constructor(sidecar: Sidecar, onFree: () => void) {
    this.#sidecar = sidecar
    this.#onFree = onFree
  }

  start(board: Board): void {
    if (this.#sidecar.isBrowserBusy) throw refuse(409, 'browser_busy')
    this.#sidecar.browserUse = 'login'
    // Without this, a client that polls `status` would read the former attempt's outcome as the
    // new one's.
    delete this.#last[board]
    const window = this.#sidecar.windows.open({
      title: `Вход в ${BOARD_NAME[board]}`,
      page: loginPage(),
      onSubmit: (form) => {
        const login = form.get('login')?.trim() ?? ''
        // The sign-in stays open here, so the user can correct the form and send it again.
        if (!login) return loginPage('Укажи почту или телефон.')
        if (form.get('code')?.trim() === REFUSED_CODE) {
          // `finish` closes the window only after a delay, which leaves time to show the page
          // returned below.
          this.finish({ ok: false, error: 'rejected' })
          return { text: 'Код не подошёл. Начни вход заново из приложения.' }
        }
        this.finish({ ok: true }, login)
        return { text: 'Вход выполнен. Это окно сейчас закроется.' }
      },
      onClosed: () => this.finish({ ok: false, error: 'closed' }),
    })
    this.#open = { board, window }
  }

  status(board: Board): { running: boolean; last?: Outcome } {
    const last = this.#last[board]
    return { running: this.#open?.board === board, ...(last ? { last } : {}) }
  }

  /** Finishes the current sign-in. Returns false when there is none. */
  finish(outcome: Outcome, login = 'user@example.com'): boolean {
    if (!this.#open) return false
    const { board, window } = this.#open
    // Cleared before anything else happens, so a second call returns false and the browser is
    // released only once per sign-in.
    this.#open = null
    this.#last[board] = outcome
    const user = this.#sidecar.userOrNull
    if (outcome.ok && user) storeSession(user, board, login)
    // Must come before `#onFree`, whose work may need the browser.
    this.#sidecar.browserUse = null
    this.#sidecar.save()
    window.close()
    this.#onFree()
    return true
  }
}

const loginPage = (problem?: string) => ({
  text: 'Учебная страница площадки: настоящие данные ей не нужны.',
  problem,
  fields: [
    { name: 'login', label: 'Почта или телефон', value: 'anna.sokolova@example.com' },
    {
      name: 'code',
      label: 'Код из сообщения',
      value: '1234',
      hint: `Подойдёт любой, кроме ${REFUSED_CODE}.`,
    },
  ],
  buttons: [{ value: 'login', label: 'Войти' }],
})

function storeSession(user: UserState, board: Board, login: string): void {
  if (!user.sessions.includes(board)) user.sessions.push(board)
  user.paused = user.paused.filter((paused) => paused !== board)
  if (board !== 'hh') return
  const known = user.hhAccounts.find((account) => account.hh_email === login)
  // The 0 covers an empty list, for which `Math.max` would give -Infinity. Ids 1 and 4 lead to 5,
  // no accounts to 1.
  const nextId = Math.max(0, ...user.hhAccounts.map(({ id }) => id)) + 1
  // A login that is already known reuses its account. A new one is named after the part before the
  // `@`; a phone number has none and is used whole.
  const account = known ?? newHhAccount(nextId, { hh_email: login, display_name: login.split('@')[0] })
  if (!known) user.hhAccounts.push(account)
  activateHhAccount(user, account)
}
