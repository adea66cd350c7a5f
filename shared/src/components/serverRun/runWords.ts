import type { ApplyStatus } from '@shared/api'
import { MARKETING_STATS } from '@shared/constants/marketingStats'
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'
import { captchaStatusText } from '@shared/lib/applyCopy'
import { humanizeApplyError } from '@shared/lib/errorMessages'
import { numberText } from '@shared/utils/localeText'

/** Screen readers finish what they are reading before they announce these states. */
const POLITE_STATES: readonly string[] = ['queued', 'running', 'done', 'cancelled']

const TITLES: Readonly<Record<string, (status: ApplyStatus) => string>> = {
  queued: () => t('В очереди'),
  running: () => t('Автоотклик'),
  captcha: () => t('Проверка «я не робот»'),
  done: () => t('Готово'),
  error: () => t('Ошибка'),
  cancelled: () => t('Отменено'),
  hh_limit_paused: () => `${t('Лимит откликов')} ${HH_SITE}`,
  daily_limit: () =>
    t('Лимит Zelvora: {p0} HH-откликов на этом аккаунте', { p0: MARKETING_STATS.premiumRollingLimit }),
  session_expired: () => t('Сессия истекла'),
  no_resume: (status) =>
    isChosenResumeMissing(status) ? t('Выбранное резюме недоступно') : t('Резюме не найдено'),
  unknown: () => t('Связь с задачей потеряна'),
}

export const stateOf = (status: ApplyStatus | null) => status?.state ?? 'unknown'

/** The HH account has resumes, but not the one that was chosen for the run. */
export const isChosenResumeMissing = ({ state, message }: ApplyStatus) =>
  state === 'no_resume' && (message ?? '').startsWith('Выбранное резюме')

export function runTitle(status: ApplyStatus): string {
  return (TITLES[stateOf(status)] ?? (() => t('Автоотклик прерван')))(status)
}

/** Why a run with the state "error" stopped. */
export const runErrorText = ({ message }: ApplyStatus) =>
  humanizeApplyError(message)?.trim() || t('Неизвестная ошибка')

export const accountsPageTitle = () => t('Аккаунты {p0}', { p0: HH_SITE })

export interface RunAnnouncement {
  text: string
  /** Whether it interrupts what a screen reader is reading. */
  assertive: boolean
}

/** What a screen reader says when a run gets into its present state. */
export function runAnnouncement(status: ApplyStatus, telegramLinked?: boolean): RunAnnouncement {
  const state = stateOf(status)
  const details: Readonly<Record<string, () => string>> = {
    captcha: () => captchaStatusText(telegramLinked),
    done: () => `${t('Откликов')}: ${numberText(status.stats?.applied ?? 0)}`,
    error: () => runErrorText(status),
    session_expired: () => t('Авторизуйся заново в разделе ') + accountsPageTitle(),
  }
  const title = state === 'running' ? t('Автоотклик запущен') : runTitle(status)
  return {
    text: [title, details[state]?.()].filter(Boolean).join('. '),
    assertive: !POLITE_STATES.includes(state),
  }
}
