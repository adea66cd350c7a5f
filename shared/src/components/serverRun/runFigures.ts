import type { ApplyStatus } from '@shared/api'
import { t } from '@shared/i18n'
import { numberText } from '@shared/utils/localeText'
import { withoutNulls } from '@shared/utils/withoutNulls'

interface RunFigure {
  name: string
  value: string
  bad?: boolean
}

/** The numbers that matter in a run's present state. */
export function runFigures({ state, stats }: ApplyStatus): RunFigure[] {
  if (!stats) return []
  const { applied = 0, error = 0, processed_vacancies = 0, target_vacancies = 0 } = withoutNulls(stats)
  const figure = (name: string, value: number) => ({ name, value: numberText(value) })
  const errors = (name: string) => ({ ...figure(name, error), bad: error > 0 })
  // A run looks at more vacancies than it applies to.
  const sent = {
    name: t('Отклики'),
    value: target_vacancies
      ? `${numberText(applied)} / ${numberText(target_vacancies)}`
      : numberText(applied),
  }
  const processed = figure(t('Обработано'), processed_vacancies)
  switch (state) {
    case 'running':
      return [sent, errors(t('Ошибки')), processed]
    case 'captcha':
      return [sent, processed]
    case 'done':
      return [figure(t('Отклики'), applied), errors(t('Ошибки'))]
    case 'cancelled':
      return [figure(t('Отклики'), applied)]
    case 'hh_limit_paused':
    case 'daily_limit':
      return [figure(t('Отправлено'), applied), figure(t('Обработано'), processed_vacancies)]
    default:
      return []
  }
}
