/*
 * Checks the task rules with tables of cases: which of two versions of a task is kept, whether a
 * task counts as active, needs the user or can be retried, and how loosely typed results and
 * counters are read. The cases use small partial tasks, so each row shows just the fields that
 * matter to it.
 */
import { describe, expect, it } from 'vitest'
import type { SidecarTask } from '@/lib/SidecarClient'
import {
  isTaskActive,
  isTaskRetryable,
  liveStatsOf,
  normalizeTask,
  resultOf,
  shouldReplaceTask,
  taskNeedsAttention,
  type TaskSource,
} from './taskModel'

/**
 * `time` is the seconds part: '01' gives 10:00:01. Without it, `updated_at` is undefined.
 */
const at = (time?: string) => ({ task_id: 'a', updated_at: time && `2026-01-01T10:00:${time}Z` })

describe('an incoming version replaces the mirrored one', () => {
  // The sources differ in how they treat equal times: a list loses the tie, while an event or a
  // local patch wins it. An overtaken answer loses the tie too, yet still replaces the mirrored
  // version if its own time is later.
  const CASES: [
    string,
    TaskSource,
    { baseline?: number; times: [older?: string, newer?: string] },
    boolean[],
  ][] = [
    // source, then the outcome for an incoming time that is earlier, equal, later
    ['a list', 'snapshot', { times: ['01', '02'] }, [false, false, true]],
    ['an event', 'sse', { times: ['01', '02'] }, [false, true, true]],
    ['a local patch', 'local', { times: ['01', '02'] }, [false, true, true]],
    ['an answer without a baseline', 'mutation', { times: ['01', '02'] }, [false, true, true]],
    [
      'an answer that nothing overtook',
      'mutation',
      { baseline: 7, times: ['01', '02'] },
      [false, true, true],
    ],
    ['an answer that was overtaken', 'mutation', { baseline: 6, times: ['01', '02'] }, [false, false, true]],
    ['a list over a version without a time', 'snapshot', { times: [undefined, '02'] }, [false, false, true]],
  ]
  it.each(CASES)('%s', (_, source, { baseline: baselineRevision, times: [older, newer] }, expected) => {
    // The mirrored task is always at revision 7. A baseline of 7 therefore means that no version
    // was accepted after the request began, and a baseline of 6 that one was.
    const options = { source, revision: 7, baselineRevision }
    // The mirrored version is the first argument, the incoming one the second. In the row without
    // a time, the first call thus offers a version without a time against one at '02', and the
    // second compares two without a time.
    expect([
      shouldReplaceTask(at(newer), at(older), options),
      shouldReplaceTask(at(older), at(older), options),
      shouldReplaceTask(at(older), at(newer), options),
    ]).toEqual(expected)
  })
})

describe('what a task allows', () => {
  const finished = { timestamps: { finished_at: '2026-01-01T10:00:00Z' } }
  const linkedin = { platform: 'linkedin' } as const
  // The reason sits inside nested lists, so the check has to search deeper than the top level of
  // `stats`. It blocks a retry on LinkedIn, where the application may already have been sent, but
  // not on HH.
  const nested = { stats: { reasons: [['other', 'submission_unknown']] } }
  it.each<[string, Partial<SidecarTask>, { active: boolean; attention: boolean; retry: boolean }]>([
    ['waiting for the user', { state: 'needs_attention' }, { active: true, attention: true, retry: false }],
    [
      'stopped for the user',
      { state: 'attention', ...finished },
      { active: false, attention: true, retry: true },
    ],
    [
      'continued by another task',
      { state: 'failed', result: { recovered_to: 'b' } },
      { active: false, attention: false, retry: false },
    ],
    [
      'perhaps sent to LinkedIn',
      { state: 'failed', ...linkedin, ...nested },
      { active: false, attention: false, retry: false },
    ],
    ['the same on HH', { state: 'failed', ...nested }, { active: false, attention: false, retry: true }],
    [
      'blank attention',
      { state: 'running', attention: ' ' },
      { active: true, attention: false, retry: false },
    ],
    ['a captcha', { state: 'running', attention: {} }, { active: true, attention: true, retry: false }],
    ['an unknown state', { state: 'dreaming' }, { active: false, attention: false, retry: false }],
  ])('%s', (_, fields, expected) => {
    // The row's fields come last, so they can replace the default platform.
    const task = normalizeTask({ task_id: 'a', kind: 'apply', platform: 'hh', ...fields })
    expect({
      active: isTaskActive(task),
      attention: taskNeedsAttention(task),
      retry: isTaskRetryable(task),
    }).toEqual(expected)
  })
})

it('reads whatever the sidecar sends as results and counters', () => {
  expect(resultOf(null)).toBeNull()
  // Covers three kinds of input: 'many' isn't a number and becomes 0, the absent `skipped` also
  // becomes 0, and 250 vacancies are cut to 200.
  const result = resultOf({ applied: 3, errors: 'many', vacancy_results: Array(250).fill({ title: 'x' }) })
  expect(result).toMatchObject({ applied: 3, skipped: 0, errors: 0, check_mode: false })
  expect(result?.vacancy_results).toHaveLength(200)
  expect(result).not.toHaveProperty('stop_reason')
  // `toEqual` matters here: it fails if `checked` is passed on outside check mode.
  expect(liveStatsOf({ applied: 1, checked: 5 })).toEqual({ applied: 1, skipped: 0, errors: 0 })
  expect(liveStatsOf({ check_mode: true, checked: 5 })).toMatchObject({ check_mode: true, checked: 5 })
})
