import { api, type ResumeBoostStatus, wasAnswered } from '@shared/api'
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'
import { activeHhAccount } from '@shared/lib/activeHhAccount'
import { failureText } from '@shared/lib/failureText'
import { hhMissingText } from '@shared/lib/hhMissingText'
import { isAnswerLost } from '@shared/lib/isAnswerLost'
import { HhAccountChanged, requireHhAccount } from '@shared/lib/requireHhAccount'

interface BoostUiState {
  kind: 'load_failed' | 'loading' | 'no_session' | 'cooldown' | 'available'
  label: string
  subline: string
  disabled: boolean
}

/** How long it is until a time: "2 ч 14 мин". */
export function formatCooldown(nextAvailableIso: string, nowMs: number): string {
  const total = Math.max(0, Math.ceil((Date.parse(nextAvailableIso) - nowMs) / 60_000))
  const p0 = Math.floor(total / 60)
  const p1 = total % 60
  if (p0 && p1) return t('{p0} ч {p1} мин', { p0, p1 })
  return p0 ? t('{p0} ч', { p0 }) : t('{p0} мин', { p0: p1 })
}

/** What the button says that moves a resume to the top of HH's search. `status` is null until one has loaded. */
export function boostUiState(
  status: ResumeBoostStatus | null,
  nowMs: number,
  loadFailed = false,
): BoostUiState {
  const state = (kind: BoostUiState['kind'], subline: string) => ({
    kind,
    label: t('Поднять резюме'),
    subline,
    disabled: kind === 'loading' || kind === 'cooldown',
  })
  if (!status) {
    return loadFailed
      ? state('load_failed', t('Не удалось загрузить статус — нажми, чтобы повторить'))
      : state('loading', '')
  }
  if (!status.has_session) {
    // An account that is active all the same is one whose sign-in has expired.
    const isExpired = Boolean(activeHhAccount.value)
    return state(
      'no_session',
      isExpired ? t('Вход на {p0} истёк.', { p0: HH_SITE }) : hhMissingText(t('Сначала подключите HH')),
    )
  }
  const next = status.next_available
  if (next && Date.parse(next) > nowMs)
    return state('cooldown', t('Доступно через {p0}', { p0: formatCooldown(next, nowMs) }))
  return state('available', t('Поднимет в топ поиска HH'))
}

/**
 * Moves one resume to the top of HH's search, or without an address all of the HH account on screen. If another account
 * has become active, it does nothing and rejects with `HhAccountChanged`.
 */
export async function boostResumes(address = '') {
  await requireHhAccount().catch((failure: unknown) => {
    // Not the failure itself: `lostBoostText` would say that the resumes may have been moved.
    throw failure instanceof HhAccountChanged
      ? failure
      : new Error(failureText(failure, ''), { cause: failure })
  })
  return api.boostResumeNow(address || null)
}

/** For a request whose answer was lost: the resume may have been moved all the same. Undefined for other failures. */
export function lostBoostText(failure: unknown): string | undefined {
  return isAnswerLost(failure) && !wasAnswered(failure)
    ? t('Связь оборвалась — подъём мог пройти. Проверьте время последнего подъёма через минуту.')
    : undefined
}
