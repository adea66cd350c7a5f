/*
 * Runs `vacancyRows` on mixed results and checks which entries become rows, which label each row
 * gets, and where long input is cut.
 */
import { expect, it } from 'vitest'
import { vacancyRows } from './vacancyResults'

const url = (id: number) => `https://www.linkedin.com/jobs/view/${id}/`

it('shows what became of each vacancy, and nothing that is none', () => {
  const results = [
    { title: 'a', url: url(1), reason: 'needs_manual', ats: ' Workday ' },
    { title: 'b', url: url(2), reason: 'needs_manual', ats: 'constructor' },
    { title: 'c', url: url(3), reason: 'submission_unknown' },
    { title: 'd', url: url(4), reason: 'submission_unknown' },
    { title: 'e', url: url(5), reason: 'new_reason' },
    { title: 'f', url: 'https://www.linkedin.com.evil.example/jobs/view/6/', reason: 'success' },
    { title: 7, url: url(7), reason: 'success' },
    null,
  ]
  const rows = vacancyRows(results, new Set([url(4)]))
  expect(rows.map(({ title, label, manual, unconfirmed }) => [title, label, manual, unconfirmed])).toEqual([
    ['a', 'Workday: подать вручную', true, false],
    ['b', 'Внешняя форма: подать вручную', true, false],
    ['c', 'Результат отправки не подтверждён', false, true],
    ['d', 'Блокировка снята — можно откликнуться снова', false, false],
    ['e', 'Проверка остановлена', false, false],
  ])
})

it('cuts long lists and long titles', () => {
  const results = Array.from({ length: 250 }, (_, id) => ({ title: 'я'.repeat(400), url: url(id) }))
  const rows = vacancyRows(results, new Set())
  expect([rows.length, rows[0]?.title.length]).toEqual([200, 300])
  // An object with a `length` isn't an array, so it gives no rows.
  expect(vacancyRows({ length: 1 }, new Set())).toEqual([])
})
