import { sourceLabels } from '@shared/components/vacancies/vacancyLabels'
import { t } from '@shared/i18n'
import { labelled } from '@shared/utils/labelled'

const SOURCES = ['hh', 'telegram', 'sberrabota', 'vkteam', 'avito']

/** An unknown source keeps its id as its name. */
export const sourceLabel = (id: string | null | undefined): string =>
  sourceLabels.find(({ value }) => value === id?.toLowerCase())?.label ?? id ?? ''

/** Where the service collects the vacancies that it analyses. */
export const SOURCE_OPTIONS = SOURCES.map((id) => labelled(id, () => sourceLabel(id)))

/** In days. */
export const PERIOD_OPTIONS = [
  labelled(30, () => t('30 дней')),
  labelled(90, () => t('90 дней')),
  labelled(180, () => t('6 мес.')),
]

/** Offered as they are, in either interface language. */
export const PROFESSIONS = [
  'Python-разработчик',
  'Аналитик данных',
  'QA-инженер',
  'Frontend-разработчик',
  'Проджект-менеджер',
  'DevOps-инженер',
]
