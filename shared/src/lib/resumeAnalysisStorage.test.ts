/*
 * Checks how a resume's review is kept in the browser: for how long, for which user and HH
 * account, and when a record is ignored, moved or left untouched. Reads and writes go through a
 * scope made from both ids, which stops working once a server state event reports a switch. The
 * clock is faked, because age decides what is still valid.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import {
  adoptAnalysis,
  createAnalysisScope,
  isAnalysisScopeActive,
  loadAnalysis,
  type RoastRunData,
  saveAnalysis,
  saveAnalysisThrottled,
  updateAnalysis,
} from './resumeAnalysisStorage'
import { loadRoastResume, saveRoastResume } from './roastResumeChoice'
import { notifyServerStateEvent, onServerStateEvent } from './serverStateBus'

const HOUR = 60 * 60 * 1000
/**
 * The key of user 7 without an HH account, spelled out so that the tests can look at the storage
 * directly.
 */
const KEY = 'resumeAnalysis:v2:7:none'
const data = (more: Partial<RoastRunData> = {}): RoastRunData => ({
  runId: 'a',
  resumeUrl: '',
  status: 'complete',
  roastText: 'Разбор',
  ...more,
})

beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
})
afterEach(() => vi.useRealTimers())

// The fractions are minutes: a review that is still streaming is kept after 5 minutes but not
// after 11, a complete one after 47 hours but not after 49.
it.each([
  ['complete', 47, true],
  ['complete', 49, false],
  ['streaming', 5 / 60, true],
  ['streaming', 11 / 60, false],
] as const)('keeps a %s review for %d hours: %s', (status, hours, isKept) => {
  const scope = createAnalysisScope(7, null)
  saveAnalysis(scope, data({ status }))
  vi.advanceTimersByTime(hours * HOUR)
  expect(loadAnalysis(scope) !== null).toBe(isKept)
  // Reading an expired record also removes it.
  expect(localStorage.getItem(KEY) !== null).toBe(isKept)
})

it.each([
  ['another version', { version: 1 }],
  ['another account', { accountId: 5 }],
  ['no id', { runId: '' }],
  ['an unknown state', { status: 'done' }],
])('ignores a record with %s and leaves it alone', (_, change) => {
  const scope = createAnalysisScope(7, null)
  saveAnalysis(scope, data())
  // Starts from a valid record and changes one field, so only that field can be the reason for
  // ignoring it. Unlike an expired record, such a one stays in the storage.
  const stored = JSON.stringify({ ...loadAnalysis(scope), ...change })
  localStorage.setItem(KEY, stored)
  expect(loadAnalysis(scope)).toBeNull()
  expect(localStorage.getItem(KEY)).toBe(stored)
})

it('moves a review to the HH account that the user links after it, unless that has a later one', () => {
  const [without, linked] = [createAnalysisScope(7, null), createAnalysisScope(7, 3)]
  saveAnalysis(without, data({ resumeUrl: 'old' }))
  const { timestamp } = loadAnalysis(without) ?? {}
  vi.advanceTimersByTime(HOUR)
  adoptAnalysis(linked)
  // The moved review loses its resume address but keeps its timestamp, so the move doesn't make it
  // look newer than it is.
  expect(loadAnalysis(linked)).toMatchObject({ runId: 'a', resumeUrl: '', timestamp })
  expect(loadAnalysis(without)).toBeNull()

  // 'b' is an hour older than 'c', so adopting must not overwrite the review that the linked
  // account already has.
  saveAnalysis(without, data({ runId: 'b' }))
  vi.advanceTimersByTime(HOUR)
  saveAnalysis(linked, data({ runId: 'c' }))
  adoptAnalysis(linked)
  expect(loadAnalysis(linked)?.runId).toBe('c')
})

it('changes a record only for the review that it holds, and at most twice a second while text arrives', () => {
  const scope = createAnalysisScope(7, null)
  saveAnalysis(scope, data())
  // The record holds run 'a', so a change meant for run 'b' has no effect.
  updateAnalysis(scope, 'b', { roastText: 'Чужой' })
  expect(loadAnalysis(scope)?.roastText).toBe('Разбор')
  // The texts come at 0, 200, 400 and 600 ms. By 800 ms the last one must be stored, although no
  // further call follows it.
  for (const roastText of ['1', '2', '3', '4']) {
    saveAnalysisThrottled(scope, data({ roastText }))
    vi.advanceTimersByTime(200)
  }
  expect(loadAnalysis(scope)?.roastText).toBe('4')
})

it('neither reads nor writes once the user or the HH account has changed', () => {
  const scope = createAnalysisScope(7, 3)
  saveAnalysis(scope, data())
  saveRoastResume(scope, 'https://hh.ru/resume/1')
  const before = { ...localStorage }
  // This ends the scope that is already open. What it stored stays, and a new scope with the same
  // ids can read it again, as the last line shows.
  notifyServerStateEvent('hh-session-switched')
  saveAnalysis(scope, data({ roastText: 'Позже' }))
  saveRoastResume(scope, null)
  expect([loadAnalysis(scope), loadRoastResume(scope), { ...localStorage }]).toEqual([null, null, before])
  expect(loadRoastResume(createAnalysisScope(7, 3))).toBe('https://hh.ru/resume/1')
})

// A user id must be a positive whole number that JavaScript represents exactly; 2 ** 53 is the
// first one beyond that range.
it.each(['7', 0, 1.5, 2 ** 53, undefined])('makes no scope for the user %j', (id) => {
  expect(isAnalysisScopeActive(createAnalysisScope(id, null))).toBe(false)
})

// The last column is how many events are expected. A renewed token with the same `sub` is still
// the same user. Browsers send a null key when the whole storage is cleared, which counts as a
// change.
it.each([
  ['jwt_token', { sub: '7' }, { sub: '8' }, 1],
  ['jwt_token', { sub: '7' }, { sub: '7', iat: 2 }, 0],
  ['jwt_token', null, { sub: '7' }, 1],
  ['other', { sub: '7' }, null, 0],
  [null, null, null, 1],
])('notices another user in another window: %s, %j, %j', (key, before, after, resets) => {
  // The user is read from the middle part of the token, which is Base64 of JSON. A null payload
  // stays null, as for a token that isn't stored.
  const token = (payload: object | null) => payload && `a.${btoa(JSON.stringify(payload))}.c`
  const heard = vi.fn()
  const stop = onServerStateEvent(heard)
  const [oldValue, newValue] = [token(before), token(after)]
  // Sent by hand, because a browser fires `storage` only in the windows that didn't make the
  // change.
  window.dispatchEvent(new StorageEvent('storage', { key, oldValue, newValue, storageArea: localStorage }))
  stop()
  expect(heard).toHaveBeenCalledTimes(resets)
})
