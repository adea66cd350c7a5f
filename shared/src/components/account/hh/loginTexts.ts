import type { HhSocialProvider } from '@shared/api'
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'
import { maskIdentifier } from './maskIdentifier'

/** The message for a failure that has none. */
export const LOGIN_ERROR_FALLBACK = 'Не удалось войти в hh.ru. Подожди минуту и попробуй снова.'

const PROVIDER_LABELS: Record<HhSocialProvider, string> = { vk: 'VK ID', mail: 'Mail.ru', ok: 'OK.ru' }

export const SOCIAL_PROVIDERS = Object.keys(PROVIDER_LABELS) as HhSocialProvider[]

export const providerLabel = (provider: string | null): string =>
  provider && Object.hasOwn(PROVIDER_LABELS, provider)
    ? PROVIDER_LABELS[provider as HhSocialProvider]
    : (provider ?? '')

const SOCIAL_PREFIX_RE = /^(vk|mail|ok|google|yandex|hh):/i

/** True for the id of an account that signed in through a provider, such as `vk:1`. No code can be sent to it. */
export const isProviderId = (identifier: string): boolean => SOCIAL_PREFIX_RE.test(identifier)

/** The board's note on where it sent the code. The service reads the board's buttons along with it; they are left out. */
function boardNote(otpHint: string): string {
  return otpHint
    .split('|')
    .map((piece) => piece.trim().replace(/\.+$/, ''))
    .filter((piece) => piece && !/^(Получить|Повторить|Изменить|Отправить)/i.test(piece))
    .join('. ')
}

interface SentCode {
  /** The service's own hint for this code. */
  codeHint: string
  /** The board's note, unprocessed. */
  otpHint: string
  /** The e-mail address or phone number that the code was sent to; null when unknown. */
  identifier: string | null
}

function whereItWent(identifier: string | null): string {
  if (!identifier) return t('Введи код из SMS или письма от {p0}', { p0: HH_SITE })
  const masked = { p0: maskIdentifier(identifier) }
  return identifier.includes('@')
    ? t('Код отправлен на почту {p0}', masked)
    : t('Код отправлен на {p0}', masked)
}

/** Returns the lines that tell the user where to look for the code. */
export function codeHints({ codeHint, otpHint, identifier }: SentCode): string[] {
  if (codeHint) return [t(codeHint)]
  const note = boardNote(otpHint)
  const lines = [note ? t('HH пишет: «{p0}»', { p0: note }) : whereItWent(identifier)]
  if (/звон/i.test(otpHint)) lines.push(t('Код — последние 4 цифры входящего номера'))
  if (!note && identifier && !identifier.includes('@')) {
    lines.push(t('Код может прийти в SMS, Telegram, WhatsApp, Viber или звонком'))
  }
  return lines
}
