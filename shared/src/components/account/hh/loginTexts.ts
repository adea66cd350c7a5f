import type { HhSocialProvider } from '@shared/api'
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'
import { maskIdentifier } from './maskIdentifier'

/** For a failure that comes without words. */
export const LOGIN_ERROR_FALLBACK = 'Не удалось войти в hh.ru. Подожди минуту и попробуй снова.'

const PROVIDER_LABELS: Record<HhSocialProvider, string> = { vk: 'VK ID', mail: 'Mail.ru', ok: 'OK.ru' }

export const SOCIAL_PROVIDERS = Object.keys(PROVIDER_LABELS) as HhSocialProvider[]

export const providerLabel = (provider: string | null): string =>
  provider && Object.hasOwn(PROVIDER_LABELS, provider)
    ? PROVIDER_LABELS[provider as HhSocialProvider]
    : (provider ?? '')

/** An account that signed in through a provider is stored under an id that is no address and no number. */
const SOCIAL_PREFIX_RE = /^(vk|mail|ok|google|yandex|hh):/i

export const isProviderId = (identifier: string): boolean => SOCIAL_PREFIX_RE.test(identifier)

/** The board's note on where the code went, without the buttons that stand beside it on its page. */
function boardNote(otpHint: string): string {
  return otpHint
    .split('|')
    .map((piece) => piece.trim().replace(/\.+$/, ''))
    .filter((piece) => piece && !/^(Получить|Повторить|Изменить|Отправить)/i.test(piece))
    .join('. ')
}

interface SentCode {
  /** Given by the service for this very code. */
  codeHint: string
  /** The board's own note, as it came. */
  otpHint: string
  /** The address or number that the code went to, when it is known. */
  identifier: string | null
}

function whereItWent(identifier: string | null): string {
  if (!identifier) return t('Введи код из SMS или письма от {p0}', { p0: HH_SITE })
  const masked = { p0: maskIdentifier(identifier) }
  return identifier.includes('@')
    ? t('Код отправлен на почту {p0}', masked)
    : t('Код отправлен на {p0}', masked)
}

/** Tells where to look for the code. */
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
