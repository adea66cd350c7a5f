import { t } from '@shared/i18n'

/** The name under which an application is shown: the vacancy's title, which some records lack. */
export const applicationTitle = (vacancyTitle: string | null | undefined): string =>
  vacancyTitle?.trim() || t('Без названия')
