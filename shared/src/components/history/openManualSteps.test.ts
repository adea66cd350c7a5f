/*
 * Checks which of three fixed records `openManualSteps` keeps open, depending on the server's list
 * and on the steps stored as done in `localStorage`. Records are compared by id, in the order of
 * `records`.
 */
import { beforeEach, expect, it } from 'vitest'
import type { ApplicationRecord } from '@shared/api'
import { MANUAL_PENDING_LIMIT, openManualSteps } from './openManualSteps'

const step = (
  id: number,
  applied_at: string,
  values: Partial<ApplicationRecord> = {},
): ApplicationRecord => ({
  id,
  vacancy_id: id,
  status: 'skipped',
  cover_letter: 'Skipped: required questions',
  applied_at,
  ...values,
})
const FEBRUARY = step(1, '2026-02-10T10:00:00Z')
const MARCH = step(2, '2026-03-05T10:00:00Z')
/**
 * Same vacancy as `FEBRUARY` but a day earlier, so the records alone never open it; only the
 * server's list can.
 */
const OLDER_ATTEMPT = step(3, '2026-02-09T10:00:00Z', { vacancy_id: 1 })
const records = [MARCH, FEBRUARY, OLDER_ATTEMPT]

const listed = (length: number) =>
  Array.from({ length }, (_, index) => step(100 + index, '2026-03-01T10:00:00Z'))
const open = (server: ApplicationRecord[] | null) =>
  [...openManualSteps(records, server).keys()].map(({ id }) => id)

beforeEach(() => localStorage.clear())

// The full list has 100 entries, all from 1 March. `FEBRUARY` is older, so the records decide and
// it opens; `MARCH` is newer and not listed, so it stays closed.
it.each([
  ['without the server’s list, the latest attempts', null, [2, 1]],
  ['with a short list, nothing but what it holds', [...listed(19), OLDER_ATTEMPT], [3]],
  ['with a full list, also what is older than it', listed(MANUAL_PENDING_LIMIT), [1]],
])('opens %s', (_, server, ids) => {
  expect(open(server)).toEqual(ids)
})

// Only an array counts as stored steps, and its stray 5 matches no key. An object or broken JSON
// hides nothing.
it.each([
  ['["2|2026-03-05T10:00:00Z", 5]', [1]],
  ['{"2|2026-03-05T10:00:00Z": true}', [2, 1]],
  ['[', [2, 1]],
])('leaves out the finished steps stored as %s, unless the server lists them', (stored, ids) => {
  localStorage.setItem('zelvora:manual-hh-actions:done', stored)
  expect(open(null)).toEqual(ids)
  expect(open([MARCH])).toEqual([2])
})
