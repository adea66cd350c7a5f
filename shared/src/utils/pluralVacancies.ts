import { t } from '@shared/i18n'
import { pluralRu } from './pluralRu'

/** The word for vacancies that stands after a count. */
export function pluralVacancies(n: number): string {
  return pluralRu(n, t('вакансия'), t('вакансии'), t('вакансий'))
}
