/*
 * Words why a radar is on hold and where the user can end that. `radarPauseNote` decides by
 * `paused_at` whether there is a note at all, then adds the action and the ending for scheduled
 * radars; `pauseText` picks the sentence by the reason. The notes about other accounts have the
 * same shape, `RadarNote`.
 */
import type { Radar } from '@shared/api'
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'
import { hhAccountLabel } from './hhIdentity'
import { hasLocalHhSignIn } from './hhMissingText'

/** A text with the way out. */
export interface RadarNote {
  text: string
  action: { label: string; to: string }
}

/** Why the server holds a radar; null when it doesn't. `scheduled`: it will go on by itself afterwards. */
export function radarPauseNote(radar: Radar, scheduled: boolean): RadarNote | null {
  if (!radar.paused_at) return null
  const text = pauseText(radar)
  return {
    text: scheduled ? `${text} ${t('Запуск продолжится сам.')}` : text,
    action: {
      label:
        radar.pause_reason === 'no_account'
          ? t('Подключить {p0}', { p0: HH_SITE })
          : t('Войти в {p0}', { p0: HH_SITE }),
      to: '/hh-accounts',
    },
  }
}

/**
 * The no-break spaces keep a short word such as «в» or «не» on the same line as the word after it.
 */
function pauseText({ pause_reason: reason, account_label: label, account_login: login }: Radar): string {
  const site = { p0: HH_SITE }
  if (reason === 'no_account') {
    // A user who is signed in on this computer would be puzzled to read that no account is
    // connected, so this text says that the server needs a sign-in of its own.
    return hasLocalHhSignIn.value
      ? t('Пауза: серверу нужен отдельный вход в\xA0{p0}.', site)
      : t('Пауза: аккаунт {p0} не\xA0подключён. Подключи его.', site)
  }
  // Without a label the login is formatted: '79991234567' becomes «+7 (999) 123-45-67». With
  // neither, the sentences below leave the name out.
  const name = label || (login && hhAccountLabel(login))
  if (reason === 'session_expired') {
    return name
      ? t('Пауза: вход в\xA0аккаунт {p0} «{p1}» истёк. Войди в\xA0него заново.', { ...site, p1: name })
      : t('Пауза: вход в\xA0аккаунт {p0} истёк. Войди в\xA0него заново.', site)
  }
  // Reasons unknown here end up in this sentence, which asks for a new sign-in but doesn't say
  // that the old one has expired.
  return name
    ? t('Пауза: войди заново в\xA0аккаунт {p0} «{p1}».', { ...site, p1: name })
    : t('Пауза: войди заново в\xA0аккаунт {p0}.', site)
}
