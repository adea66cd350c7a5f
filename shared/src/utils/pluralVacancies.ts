import { t } from '@shared/i18n'
import { pluralRu } from './pluralRu'

/** The word "vacancies" in the form that fits the number. */
export function pluralVacancies(n: number): string {
  return pluralRu(n, t('вакансия'), t('вакансии'), t('вакансий'))
}
