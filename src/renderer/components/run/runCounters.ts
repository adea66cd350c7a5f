import type { PlatformKey } from '@/lib/SidecarClient'
import type { RunResult } from '@/stores/run'
import { t } from '@shared/i18n'
import { pluralRu } from '@shared/utils/pluralRu'
import { withoutNulls } from '@shared/utils/withoutNulls'

/** The counters of a running or finished run. */
type Counters = Partial<RunResult>

/** True for a LinkedIn run that fills in the forms and sends nothing. */
export const isCheckRun = (platform: PlatformKey, counters: Counters | null) =>
  platform === 'linkedin' && counters?.check_mode === true

/** Returns the counters with their labels. */
export function runFigures(counters: Counters, check: boolean): { name: string; value: number }[] {
  const { applied = 0, skipped = 0, errors = 0, already_applied: already } = withoutNulls(counters)
  const done = check
    ? [
        { name: t('готово'), value: counters.checked ?? 0 },
        { name: t('нужны ответы'), value: counters.needs_input ?? 0 },
        { name: t('нужно резюме'), value: counters.resume_needed ?? 0 },
      ]
    : [{ name: pluralRu(applied, t('отклик'), t('отклика'), t('откликов')), value: applied }]
  return [
    ...done,
    { name: t('пропущено'), value: skipped },
    { name: pluralRu(errors, t('ошибка'), t('ошибки'), t('ошибок')), value: errors },
    ...(typeof already === 'number' ? [{ name: t('уже был отклик'), value: already }] : []),
  ]
}
