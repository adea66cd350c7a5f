/**
 * How the job board reacts to a sign-in. What is typed decides, so that users and tests can reach every outcome.
 *
 * The code is always 1234. The password "wrong" is refused, the password "code" needs a code as well, and any other is
 * accepted. A provider refuses the login "wrong" and the password "wrong".
 *
 * An e-mail or login that contains one of these words, or a phone number that ends with its number, causes a problem:
 *
 *   captcha     01  the request waits for the captcha's answer, for at most half a minute
 *   slow        02  the request takes two minutes
 *   blocked     03  the board takes the sign-in for a robot's
 *   nocode      04  no code is sent
 *   rejected    05  the finished sign-in is rejected
 *   telegram    06  the account belongs to a profile made in Telegram, whose data can be moved
 *   full        07  the user has as many accounts as allowed
 *   unverified  08  a repeated sign-in can't be matched to the account
 *
 * A new account has one resume, or none when its login contains "noresume".
 */
const TROUBLES = [
  'captcha',
  'slow',
  'blocked',
  'nocode',
  'rejected',
  'telegram',
  'full',
  'unverified',
] as const

type Trouble = (typeof TROUBLES)[number]

export const SENT_CODE = '1234'

const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]+$/

export const isEmail = (login: string) => EMAIL.test(login)

/** Returns an e-mail in lower case, a phone number's digits, or null for anything else. */
export function boardIdentity(login: string): string | null {
  const trimmed = login.trim()
  if (isEmail(trimmed)) return trimmed.toLowerCase()
  const digits = trimmed.replaceAll(/\D/g, '')
  return /^\+?[\d\s()-]+$/.test(trimmed) && /^(7\d{10}|375\d{9}|998\d{9})$/.test(digits) ? digits : null
}

export function troubleOf(identity: string): Trouble | null {
  if (/^\d+$/.test(identity)) return TROUBLES[Number(identity.slice(-2)) - 1] ?? null
  return TROUBLES.find((word) => identity.includes(word)) ?? null
}

export const resumesOf = (identity: string) =>
  identity.includes('noresume')
    ? []
    : [{ url: 'https://hh.ru/resume/5d90be17ff0b7e51', title: 'Менеджер проектов' }]

/** The board's text about where it sent the code. As on its page, the texts of the buttons follow. */
export function codeNote(identity: string): string {
  const where = isEmail(identity) ? `Отправили письмо на ${identity}` : `Код придёт в SMS на +${identity}`
  return `${where}.|Изменить|Отправить код повторно`
}

/** The message for each error code. */
export const REFUSALS: Record<string, string> = {
  invalid_identifier: 'Такого адреса или номера нет на HH. Проверь, нет ли опечатки.',
  wrong_code: 'Неверный код. Проверь его и введи ещё раз.',
  wrong_password: 'Неверный пароль. Попробуй ещё раз или войди по коду.',
  wrong_login: 'Такой логин не найден. Проверь его и введи ещё раз.',
  captcha: 'HH попросил пройти проверку и не пустил автоматический вход.',
  no_session: 'Вход прерван. Начни заново.',
  otp_not_sent: 'HH не отправил код. Попробуй ещё раз через минуту.',
  session_rejected: 'HH отклонил вход. Попробуй другой способ.',
  phone_session_rejected: 'HH отклонил вход по телефону. Попробуй войти по почте.',
  max_accounts: 'Подключено 5 аккаунтов HH — это предел. Отвяжи один из них.',
  account_already_linked: 'Этот аккаунт HH уже подключён в Telegram-боте Zelvora.',
  too_many_attempts: 'Слишком много попыток. Подожди 10 минут.',
  password_login_unavailable: 'По паролю можно войти только с адресом почты.',
  no_provider: 'Сначала выбери, через какой сервис войти.',
}
