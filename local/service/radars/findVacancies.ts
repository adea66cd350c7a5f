import type { RadarItem } from './radar'

const PLACES = [
  ['', 'Северный Ветер', '210 000 – 260 000 ₽'],
  [' в команду роста', 'Центр цифровых технологий «Ромашка Финанс»', 'от 240 000 ₽'],
  [' (удалённо)', 'Тёплый Стек', ''],
  [', международное направление маркетплейса', 'Объединённая розничная компания «Всё для дома и сада»', ''],
  [' в банк', 'Банк Маяк', 'до 320 000 ₽'],
  [', частичная занятость', 'Клевер Софт', '120 000 – 150 000 ₽'],
] as const

/** Simulates what a search finds: always the same for the same query. `known` is how many it has found before. */
export function findVacancies(query: string, known: number): RadarItem[] {
  const role =
    query
      .split(/\s(?:OR|AND|NOT)\s|,/)[0]
      ?.replace(/["()]/g, '')
      .trim() || query
  const name = role.charAt(0).toUpperCase() + role.slice(1)
  return Array.from({ length: known ? 2 : 4 }, (_, index) => {
    const number = known + index
    const [kind, employer, salary] = PLACES[number % PLACES.length] ?? PLACES[0]
    return {
      title: name + kind,
      employer,
      salary,
      vacancy_url: `https://hh.ru/vacancy/${104_300_117 + number * 91 + query.length}`,
    }
  })
}
