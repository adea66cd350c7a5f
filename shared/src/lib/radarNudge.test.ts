/*
 * Checks when a daily search is offered after a run, and what the browser's storage remembers
 * about earlier offers. `RUN` meets every condition, and the tests spoil one at a time. The time
 * is passed in as `NOW`, so no clock has to be faked.
 */
import { beforeEach, expect, it } from 'vitest'
import {
  dismissRadarNudgeQuery,
  markRadarNudgeShown,
  RADAR_NUDGE_STORAGE_KEY,
  shouldShowRadarNudge,
} from './radarNudge'

const DAY_MS = 24 * 60 * 60 * 1000
const NOW = 1_800_000_000_000
const RUN = { state: 'done', applied: 3, query: 'Бариста', existingRadarQueries: ['кассир'], now: NOW }

beforeEach(() => localStorage.clear())

it.each<[string, Partial<typeof RUN>, boolean]>([
  ['a run that sent applications', {}, true],
  ['a run without applications', { applied: 0 }, false],
  ['a cancelled run', { state: 'cancelled' }, false],
  ['an unknown query', { query: ' ' }, false],
  ['a query that has a radar already', { existingRadarQueries: ['  бариста '] }, false],
])('offers a daily search after %s: %s', (_, changes, offers) => {
  expect(shouldShowRadarNudge({ ...RUN, ...changes })).toBe(offers)
})

it('waits three days after an offer', () => {
  // One millisecond short of three days is too early; exactly three days is enough.
  markRadarNudgeShown(NOW - 3 * DAY_MS + 1)
  expect(shouldShowRadarNudge(RUN)).toBe(false)
  markRadarNudgeShown(NOW - 3 * DAY_MS)
  expect(shouldShowRadarNudge(RUN)).toBe(true)
})

it('never offers a declined query again, and remembers the last twenty', () => {
  // A damaged record is treated as empty and then overwritten, so the declined query is still
  // remembered.
  localStorage.setItem(RADAR_NUDGE_STORAGE_KEY, '{ damaged')
  dismissRadarNudgeQuery('бариста')
  // With 'бариста' this makes twenty queries, the most that are kept.
  for (let index = 0; index < 19; index++) dismissRadarNudgeQuery(`query ${index}`)
  expect(shouldShowRadarNudge(RUN)).toBe(false)
  // Declining a query again moves it to the end and doesn't lengthen the list, so 'бариста' stays.
  // 'another' is then the twenty-first and pushes it out.
  dismissRadarNudgeQuery('query 0')
  expect(shouldShowRadarNudge(RUN)).toBe(false)
  dismissRadarNudgeQuery('another')
  expect(shouldShowRadarNudge(RUN)).toBe(true)
})

it('offers nothing without a storage that can be read', () => {
  const storage = {
    getItem: () => {
      throw new Error('denied')
    },
    setItem: () => {},
  }
  // If the record can't be read, nobody knows what was declined, so there is no offer.
  expect(shouldShowRadarNudge({ ...RUN, storage })).toBe(false)
})
