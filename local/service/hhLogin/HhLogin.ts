/*
 * Simulates a job board's sign-in as a state machine for one person. The step methods check which
 * input is expected, wait on the service's clock as a page would, and then move the step on or
 * return a refusal as an ordinary answer. The identity made from the login decides, through
 * `troubleOf`, what goes wrong on the way. The board's code or password, the provider's inputs and
 * the QR code lead to one shared finish, which links and activates the account.
 */
import type { HhAccount } from '../accounts/HhAccounts'
import type { Clock } from '../clock'
import type { Person } from '../people'
import { Captcha } from '../pictures/Captcha'
import { boardIdentity, codeNote, isEmail, REFUSALS, resumesOf, SENT_CODE, troubleOf } from './jobBoard'

type Provider = 'vk' | 'mail' | 'ok'

/** The input that is expected next. "over" means that the sign-in has succeeded, failed or been cancelled. */
type Step = 'method' | 'password' | 'code' | 'provider_login' | 'provider_password' | 'provider_code' | 'over'

/** How long the board's page takes to react. */
const PAGE_MS = 400
const SLOW_MS = 120_000
const CAPTCHA_WAIT_MS = 30_000
const CAPTCHA_LIFE_MS = 10_000
const QR_SCAN_MS = 30_000
const MAX_WRONG_CODES = 5

/**
 * A refusal is returned, not thrown, so the caller gets a normal answer with `ok: false`. An error
 * without a text in `REFUSALS` shows its own name as the message.
 */
export const refused = (error: string) => ({ ok: false, error, message: REFUSALS[error] ?? error })

/** One sign-in to an HH account. `jobBoard.ts` lists the inputs that lead to each outcome. */
export class HhLogin {
  /** The captcha that the board shows now. */
  captcha: Captcha | null = null
  #step: Step = 'method'
  #identity: string | null = null
  #provider: Provider | null = null
  #qrSince = 0
  /**
   * Shared by the board's codes and the provider's codes, and not reset when a step is repeated.
   */
  #wrongCodes = 0

  constructor(
    private readonly clock: Clock,
    private readonly person: Person,
    /** The account whose session is to be renewed; null for a new account. */
    private readonly renewed: HhAccount | null,
    /** Returns a token with which the user can take over the data of another profile. */
    private readonly offerTransfer: (identity: string) => string,
  ) {}

  /**
   * Besides blocking later steps, this ends pauses in progress, because `#wait` watches for
   * `over`.
   */
  cancel(): void {
    this.#step = 'over'
  }

  async identifier(login: string) {
    if (this.#step === 'over') return refused('no_session')
    const identity = boardIdentity(login)
    // The page opens even when `identity` is null, so an invalid login is refused only after the
    // usual delay.
    const stopped = await this.#openPage(identity)
    if (stopped) return stopped
    if (!identity) return refused('invalid_identifier')
    if (troubleOf(identity) === 'nocode') return refused('otp_not_sent')
    this.#identity = identity
    this.#step = 'code'
    return { ok: true, otp_hint: codeNote(identity), resend_after_seconds: 60 }
  }

  /**
   * Checks no trouble yet. A captcha, a slow page or a block for this identity shows up in
   * `password`, which opens the page with the identity stored here.
   */
  async passwordIdentifier(login: string) {
    if (this.#step === 'over') return refused('no_session')
    if (!isEmail(login)) return refused('password_login_unavailable')
    await this.#wait(PAGE_MS)
    this.#identity = boardIdentity(login)
    this.#step = 'password'
    return { ok: true }
  }

  async password(password: string) {
    if (this.#step !== 'password') return refused('no_session')
    const stopped = await this.#openPage(this.#identity)
    if (stopped) return stopped
    if (password === 'wrong') return refused('wrong_password')
    // Any password except `wrong` and `code` signs in directly; `code` asks for a code from an
    // email as a second step.
    if (password !== 'code') return this.#finish()
    this.#step = 'code'
    return { ok: true, step: 'otp', code_hint: 'Введи код из письма от HH' }
  }

  async code(code: string) {
    if (this.#step !== 'code') return refused('no_session')
    await this.#wait(PAGE_MS)
    return this.#wrongCode(code) ?? this.#finish()
  }

  async chooseProvider(provider: Provider) {
    if (this.#step === 'over') return refused('no_session')
    await this.#wait(PAGE_MS)
    this.#provider = provider
    this.#step = 'provider_login'
    // Choosing a provider again restarts the wait for the QR scan.
    this.#qrSince = this.clock.now()
    return { ok: true }
  }

  async providerLogin(login: string) {
    if (!this.#provider) return refused('no_provider')
    if (this.#step !== 'provider_login') return refused('no_session')
    // The prefix keeps the same login at two providers apart: `Ivan` at `vk` becomes `vk:ivan`, at
    // `ok` it becomes `ok:ivan`.
    const identity = `${this.#provider}:${login.toLowerCase()}`
    const stopped = await this.#openPage(identity)
    if (stopped) return stopped
    if (login === 'wrong') return refused('wrong_login')
    this.#identity = identity
    // `ok` skips the password and asks for a code at once. `vk` and `mail` ask for a password,
    // after which `vk` is finished and `mail` still wants a code.
    this.#step = this.#provider === 'ok' ? 'provider_code' : 'provider_password'
    return this.#provider === 'ok'
      ? { ok: true, step: 'social_code', code_hint: 'Введи код из SMS от OK' }
      : { ok: true, step: 'social_password' }
  }

  async providerPassword(password: string) {
    if (this.#step !== 'provider_password') return refused('no_session')
    await this.#wait(PAGE_MS)
    if (password === 'wrong') return refused('wrong_password')
    if (this.#provider === 'vk') return this.#finish()
    this.#step = 'provider_code'
    return { ok: true, step: 'social_code', code_hint: 'Введи код из письма на запасной адрес' }
  }

  /**
   * Replaces the password of `vk` with a code, so it is allowed only while that password is
   * expected.
   */
  async providerSms() {
    if (this.#provider !== 'vk' || this.#step !== 'provider_password') return refused('no_session')
    await this.#wait(PAGE_MS)
    this.#step = 'provider_code'
    return { ok: true }
  }

  async providerCode(code: string) {
    if (this.#step !== 'provider_code') return refused('no_session')
    await this.#wait(PAGE_MS)
    return this.#wrongCode(code) ?? this.#finish()
  }

  /** Pretends that the QR code is scanned half a minute after it was shown. */
  checkQr() {
    if (this.#step === 'over') return refused('no_session')
    const shown = this.#provider === 'vk' && this.#step === 'provider_login'
    // With the code shown at 0 ms, a check at 29,999 ms gets a plain `ok`, and one at 30,000 ms
    // finishes the sign-in and adds `done`. Once a login has been accepted, the step has moved on
    // and the QR code no longer counts.
    if (!shown || this.clock.now() < this.#qrSince + QR_SCAN_MS) return { ok: true }
    this.#identity = 'vk:qr'
    const answer = this.#finish()
    return answer.ok ? { ...answer, done: true } : answer
  }

  /** The right answer resumes the waiting request. A wrong one changes the picture. */
  answerCaptcha(answer: string): void {
    // Without a captcha both branches do nothing.
    if (this.captcha?.text === answer) this.captcha = null
    else this.captcha?.renew()
  }

  /** Waits for the board's page. Returns an error when the step can't continue, else null. */
  async #openPage(identity: string | null) {
    await this.#wait(PAGE_MS)
    const trouble = identity && troubleOf(identity)
    if (trouble === 'slow') await this.#wait(SLOW_MS)
    if (trouble === 'captcha') {
      this.captcha = new Captcha(this.clock, CAPTCHA_LIFE_MS)
      // The request stays open until `answerCaptcha` clears the picture, for at most 30 seconds.
      await this.#wait(CAPTCHA_WAIT_MS, () => !this.captcha)
      this.captcha = null
      await this.#wait(PAGE_MS)
    }
    // Needed after the pauses: a cancelled sign-in leaves them early and must not go on to the
    // next step.
    if (this.#step === 'over') return refused('no_session')
    return trouble === 'blocked' ? refused('captcha') : null
  }

  #wait(ms: number, until = () => false): Promise<void> {
    return this.clock.pause(ms, () => this.#step === 'over' || until())
  }

  /**
   * Returns null for the right code, so that callers can go on to `#finish` with `??`. The first
   * four wrong codes give `wrong_code`, the fifth gives `too_many_attempts`.
   */
  #wrongCode(code: string) {
    if (this.#step === 'over') return refused('no_session')
    if (code === SENT_CODE) return null
    return refused(++this.#wrongCodes >= MAX_WRONG_CODES ? 'too_many_attempts' : 'wrong_code')
  }

  /**
   * The refusals come before the first change, so a refused sign-in keeps its step and links
   * nothing. There is no `await` in here, so no other request can run between the checks and the
   * changes.
   */
  #finish() {
    if (this.#step === 'over') return refused('no_session')
    const identity = this.#identity ?? ''
    const accounts = this.person.hhAccounts
    const trouble = troubleOf(identity)
    const known = accounts.byIdentity(identity)
    if (trouble === 'rejected')
      return refused(/^\d/.test(identity) ? 'phone_session_rejected' : 'session_rejected')
    if (trouble === 'telegram' && !known) {
      return { ...refused('account_already_linked'), transfer_token: this.offerTransfer(identity) }
    }
    // An identity that is already linked takes no new place, so it can sign in again even when the
    // accounts are full.
    if (!known && (accounts.full || trouble === 'full')) return refused('max_accounts')

    this.#step = 'over'
    const account = known ?? accounts.add({ identity, resumes: resumesOf(identity) })
    account.valid = true
    accounts.activate(account)
    // What was sent from the user's computer before the first account was linked counts towards its limit.
    for (const application of this.person.applications)
      if (application.platform === 'hh') application.accountId ??= account.id
    // A sign-in that was to renew one account may end in another. It still succeeds, and the
    // answer only reports the mismatch.
    const sameAccount = !this.renewed || account === this.renewed
    return {
      ok: true,
      session_id: account.id,
      ...(sameAccount
        ? {}
        : {
            reauth_target_mismatch: true,
            reauth_mismatch_reason: trouble === 'unverified' ? 'unverified' : 'other_account',
          }),
    }
  }
}
