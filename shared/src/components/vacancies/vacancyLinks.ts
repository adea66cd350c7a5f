import type { Vacancy } from '@shared/api'
import { COLLECTION_SITE, HH_SITE } from '@shared/constants/siteNames'

/** Runs apply on HH only, where they find the vacancy by its title. */
export const isHhVacancy = ({ source_url }: Vacancy): boolean => Boolean(source_url?.includes(HH_SITE))

/** The vacancy's own page; an empty text when it has none. */
export const vacancyPage = ({ source_url }: Vacancy): string =>
  source_url && !source_url.includes(COLLECTION_SITE) ? source_url : ''
