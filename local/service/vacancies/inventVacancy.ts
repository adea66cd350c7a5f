/**
 * Makes up a vacancy from a query and a number, with no stored state: the number walks through
 * these rows in turn, and the row supplies the title's ending, the employer and the salary.
 */
const PLACES = [
  ['', 'Северный Ветер', '210 000 – 260 000 ₽'],
  [' в команду роста', 'Центр цифровых технологий «Ромашка Финанс»', 'от 240 000 ₽'],
  [' (удалённо)', 'Тёплый Стек', ''],
  [', международное направление маркетплейса', 'Объединённая розничная компания «Уютный дом и сад»', ''],
  [' в банк', 'Банк Маяк', 'до 320 000 ₽'],
  [', частичная занятость', 'Клевер Софт', '120 000 – 150 000 ₽'],
] as const

/** For jobs that the sample market lacks: always the same vacancy for the same query and number. */
export function inventVacancy(query: string, number: number) {
  // Takes the first term: "(analyst OR tester)" becomes "analyst". If nothing is left, the whole
  // query serves.
  const role =
    query
      .split(/\s(?:OR|AND|NOT)\s|,/)[0]
      ?.replace(/["()]/g, '')
      .trim() || query
  const [kind, employer, salary] = PLACES[number % PLACES.length] ?? PLACES[0]
  return {
    title: role.charAt(0).toUpperCase() + role.slice(1) + kind,
    employer,
    salary,
    url: `https://hh.ru/vacancy/${104_300_117 + number * 91 + query.length}`,
  }
}
