import type { FunnelCard, FunnelSyncState } from '@shared/api'
import { t } from '@shared/i18n'
import { hhMissingText } from '@shared/lib/hhMissingText'
import { daysText } from '@shared/utils/daysText'
import { dateText } from '@shared/utils/localeText'

const HOUR_MS = 3_600_000
/** After that long without a check, the statuses count as out of date. Normally the service checks more often. */
const STALE_MS = 8 * HOUR_MS

const hoursSince = (time: number, now: number) => Math.max(0, Math.floor((now - time) / HOUR_MS))

/** "3 ч назад". */
export function ageLabel(at: string | number, now: number): string {
  const time = new Date(at).getTime()
  if (Number.isNaN(time)) return t('в неизвестное время')
  const hours = hoursSince(time, now)
  if (hours < 1) return t('меньше часа назад')
  return hours < 24
    ? t('{p0} ч назад', { p0: hours })
    : t('{p0} назад', { p0: daysText(Math.floor(hours / 24)) })
}

/**
 * Says when an employer last answered one of these applications or one was moved. Returns null if that never happened.
 */
export function lastChangeText(cards: readonly FunnelCard[], now: number): string | null {
  const last = Math.max(...cards.map(({ outcome_at: at }) => Date.parse(at ?? '') || 0))
  return last > 0 ? t('последнее изменение {p0}', { p0: ageLabel(last, now) }) : null
}

export interface SyncMessage {
  tone: 'ok' | 'warning' | 'muted'
  text: string
  /** The checks don't go on until the user does something, such as signing in again. */
  needsUser?: boolean
  /** The user has not connected an HH account to the server yet. */
  lacksAccount?: boolean
}

/** Words the result of the service's regular checks of the statuses on the job boards. */
export function syncMessage(sync: FunnelSyncState | null | undefined, now: number): SyncMessage {
  if (!sync || sync.session_valid === null) {
    const text = t('Подключи аккаунт площадки — после этого Zelvora начнёт проверять статусы.')
    return { tone: 'muted', text: hhMissingText(text), lacksAccount: true }
  }
  if (!sync.session_valid) {
    const text = t('Сессия площадки отключена. Подключи аккаунт заново, чтобы статусы обновлялись.')
    return { tone: 'warning', text, needsUser: true }
  }
  const success = sync.last_success_at
  if ((Date.parse(sync.last_attempt_at ?? '') || 0) > (Date.parse(success ?? '') || 0)) {
    const text = success
      ? t('Последняя автопроверка не завершилась. Успешная была {p0}.', { p0: ageLabel(success, now) })
      : t('Первая автопроверка не завершилась — Zelvora повторит её автоматически.')
    return { tone: 'warning', text }
  }
  if (success) {
    const age = now - Date.parse(success)
    return {
      tone: Number.isNaN(age) ? 'muted' : age > STALE_MS ? 'warning' : 'ok',
      text: t('Статусы площадки проверены автоматически {p0}.', { p0: ageLabel(success, now) }),
    }
  }
  return {
    tone: 'muted',
    text: t('Аккаунт уже в очереди — первая автопроверка появится здесь после завершения.'),
  }
}

/** The facts on a card after the employer's name: how well the vacancy matches, and the date of the application. */
export function cardFacts({ match_score: score, applied_at: at }: FunnelCard): string {
  return [typeof score === 'number' && `${score}%`, dateText(at, 'day')].filter(Boolean).join(' · ')
}
