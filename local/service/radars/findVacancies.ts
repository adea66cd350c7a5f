import { inventVacancy } from '../vacancies/inventVacancy'
import type { HhVacancy } from '../vacancies/searchHh'
import type { RadarItem } from './radar'

/** What a radar reports of the vacancies that fit it: four at first, then two new ones a day. */
export function findVacancies(
  query: string,
  known: readonly RadarItem[] = [],
  fitting: readonly HhVacancy[] = [],
): RadarItem[] {
  const fresh = fitting.filter(({ url }) => !known.some((item) => item.vacancy_url === url))
  return Array.from({ length: known.length ? 2 : 4 }, (_, index) => {
    const { title, employer, salary, url } = fresh[index] ?? inventVacancy(query, known.length + index)
    return { title, employer, salary, vacancy_url: url }
  })
}
