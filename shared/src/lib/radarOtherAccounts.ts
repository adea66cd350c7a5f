/*
 * Words what the user reads about radars of an HH account other than the active one: a note that
 * sums them up, a short line for a single radar, and the outcome of moving one to the active
 * account. The functions only turn the server's data into text and an action or a flag; sending
 * the request and reloading the list are left to the caller.
 */
import type { OtherAccountRadars, RadarMoveAnswer, RadarSummary } from '@shared/api'
import { MARKETING_STATS } from '@shared/constants/marketingStats'
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'
import { pluralRu } from '@shared/utils/pluralRu'
import { hhAccountLabel } from './hhIdentity'
import type { RadarNote } from './radarPause'

/** Tells of the radars of an account that isn't the active one. */
export function otherAccountNote(entry: OtherAccountRadars): RadarNote {
  const { radars_total: total, radars_paused: paused } = entry
  // All variants of the sentence share these values. The noun follows the total: 1 gives «запуск»,
  // 5 gives «запусков». An account without a label is named by its login or session id.
  const words = {
    p0: HH_SITE,
    p1: entry.account_label || hhAccountLabel(entry.account_login, entry.hh_session_id),
    p2: total,
    p3: pluralRu(total, t('запуск'), t('запуска'), t('запусков')),
    p4: paused,
  }
  const to = '/hh-accounts'
  // This comes before the pauses are counted: once the sign-in has expired, signing in again is
  // the way out, so neither the paused number nor the place is mentioned.
  if (!entry.is_valid) {
    const text = t('У аккаунта {p0} «{p1}» ещё {p2} {p3}, но вход в этот аккаунт истёк.', words)
    return { text, action: { label: t('Войти заново'), to } }
  }
  // If all are paused, the number isn't repeated: 5 of 5 reads «ещё 5 запусков на паузе», while 2
  // of 5 adds «2 из них на паузе».
  const text =
    paused >= total
      ? t('У аккаунта {p0} «{p1}» ещё {p2} {p3} на паузе.', words)
      : paused > 0
        ? t('У аккаунта {p0} «{p1}» ещё {p2} {p3}, {p4} из них на паузе.', words)
        : t('У аккаунта {p0} «{p1}» ещё {p2} {p3}.', words)
  const place =
    total === 1
      ? t('Он виден здесь, когда выбран этот аккаунт.')
      : t('Они видны здесь, когда выбран этот аккаунт.')
  return {
    text: `${text} ${place}`,
    action: { label: t('Выбрать аккаунт'), to },
  }
}

/**
 * Gives a line such as «Автоотклик · на паузе». Any mode except 'apply' counts as «Подборка». A
 * radar that is switched off is described only as that, even if it is paused too.
 */
export function otherAccountRadarMeta({
  mode,
  is_active: isActive,
  paused_at: paused,
}: RadarSummary): string {
  const parts = [mode === 'apply' ? t('Автоотклик') : t('Подборка')]
  if (!isActive) parts.push(t('выключен'))
  else if (paused) parts.push(t('на паузе'))
  return parts.join(' · ')
}

/**
 * `hasRadarOff`: the active account has a radar that is switched off. The result's `refresh` means that the list on screen
 * is out of date.
 */
export function radarMoveMessage(
  answer: RadarMoveAnswer,
  hasRadarOff = false,
): { ok: boolean; text: string; refresh: boolean } {
  if (answer.ok) {
    // A part whose flag isn't set is falsy and is filtered out before joining, so no stray spaces
    // remain.
    const text = [
      t('Запуск перенесён на текущий аккаунт.'),
      answer.schedule_disabled && t('Расписание выключено — проверь запуск и включи его снова.'),
      answer.resume_reset && t('Резюме выбери заново: старое было с другого аккаунта.'),
    ]
    return { ok: true, text: text.filter(Boolean).join(' '), refresh: true }
  }
  // A refusal normally asks for a reload, since it suggests that the accounts or radars differ
  // from those on screen. The cases that say nothing of the kind pass false.
  const refused = (text: string, refresh = true) => ({ ok: false, text, refresh })
  switch (answer.error) {
    case 'radar_limit': {
      const limit = { p0: MARKETING_STATS.maxRadars }
      const text = hasRadarOff
        ? // Switching one off hasn't helped.
          t('Достигнут лимит — {p0} запусков. Удали один, чтобы добавить новый.', limit)
        : t(
            'У текущего аккаунта уже {p0} включённых запусков. Выключи или удали один и перенеси снова.',
            limit,
          )
      return refused(text, false)
    }
    case 'no_active_account':
      return refused(t('Сначала выбери аккаунт {p0}, на который переносить.', { p0: HH_SITE }))
    case 'already_on_active_account':
      return refused(t('Этот запуск уже на текущем аккаунте.'))
    // Both codes mean that the radar isn't where the list shows it, so they share a text and a
    // reload.
    case 'not_found':
    case 'not_on_other_account':
      return refused(t('Запуск не найден — обнови страницу.'))
    // Also covers a missing or unknown error code.
    default:
      return refused(t('Не удалось перенести запуск.'), false)
  }
}
