/*
 * Describes the chosen launch settings in short lines: the pace, the handling of employers' own
 * sites, and the launch as a whole. The functions only read what they are given and keep no state.
 * An unknown speed is worded as the normal one.
 */
import { hhAccountLabel } from '@/lib/hhAccounts'
import type { HhAccount, RunSettings } from '@/lib/SidecarClient'
import type { ExternalApply, LaunchForm } from '@/stores/run'
import { PLATFORM_LABEL } from '@shared/constants/platforms'
import { t } from '@shared/i18n'
import type { ResumeStatus } from '../../../bridge/channels'
import { speedLabel } from './launchOptions'

/** One-line summaries of the launch settings. */

export function paceSummary({ speed, random_skip: skips, show_browser: shown }: RunSettings): string {
  return [
    speedLabel(speed) ?? t('Обычно'),
    skips ? t('пропуск включён') : t('пропуск выключен'),
    shown ? t('браузер виден') : t('браузер скрыт'),
  ].join(' · ')
}

export function externalSummary(
  external: ExternalApply,
  check: boolean,
  resume: ResumeStatus | null,
): string {
  if (!external.enabled) return t('Выключено')
  // Real sending needs all three: the setting, a run that isn't a check, and a résumé file that
  // exists. If `resume` is null or its file is gone, the line says draft.
  const sends = external.realSubmit && !check && resume?.exists
  return [resume?.name || t('без резюме'), sends ? t('реальная отправка') : t('черновик')].join(' · ')
}

interface Launch {
  form: LaunchForm
  account: HhAccount | undefined
  /** A LinkedIn run that only fills in the forms. */
  check: boolean
  /** The user will choose from the vacancies first. */
  review: boolean
  speed: string
}

export function launchSummary({ form, account, check, review, speed }: Launch): string {
  // The account brings its own separator in `p1`, so no stray dot is left when the board isn't HH
  // or no account is known.
  return t('{p0}{p1} · вакансий: {p2} · {p3} · {p4}', {
    p0: PLATFORM_LABEL[form.platform],
    p1: form.platform === 'hh' && account ? ` · ${hhAccountLabel(account)}` : '',
    p2: form.targetVacancies || 0,
    p3: modeOf(form, check, review),
    p4: speedLabel(speed)?.toLocaleLowerCase() ?? t('обычно'),
  })
}

/**
 * The order matters: a LinkedIn check is named first, even if a review is also asked for. On other
 * boards `check` has no effect.
 */
function modeOf({ platform }: LaunchForm, check: boolean, review: boolean): string {
  if (platform === 'linkedin' && check) return t('проверка без отправки')
  if (review) return t('сначала проверка вакансий')
  return platform === 'linkedin' ? t('отправка откликов') : t('отклики сразу')
}
