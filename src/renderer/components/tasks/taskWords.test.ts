/*
 * Pins the exact Russian texts that a task's card shows. A table covers the functions that need
 * little more than the task itself. The two cases after it prepare shared state first: the run
 * store for the advice after a check, and the noted sign-ins for an expired session.
 */
import { expect, it } from 'vitest'
import { initAuth } from '@/auth'
import { noteNewSession } from '@/lib/boardSessions'
import type { SidecarTask } from '@/lib/SidecarClient'
import { resetRunStore, useRunStore } from '@/stores/run'
import { fakeSidecar } from '../../../../test/ui/fakeSidecar'
import { attentionOf, issueOf, nextStepOf, stateLabel, statsText, targetLabel, titleOf } from './taskWords'

/**
 * Builds a running LinkedIn application task. The given fields come last and replace the defaults,
 * so a row lists only what matters to it.
 */
const task = (fields: Partial<SidecarTask>): SidecarTask => ({
  task_id: 'a',
  kind: 'apply',
  platform: 'linkedin',
  state: 'running',
  progress: 0,
  payload: {},
  ...fields,
})
const JOB = 'https://www.linkedin.com/jobs/view/42/'
const failed = { state: 'failed', finished_at: '2026-01-01T10:00:00Z' }
/**
 * The dry-run flag makes a check only on LinkedIn: with the platform "hh" the same payload gives
 * the plain title "QA".
 */
const check = { params: { query: 'QA', easy_apply_dry_run: true, target_vacancies: 21 } }

// Each row holds the function, the fields that differ from the default task, and the text. Several
// rows pin precedence by giving two sources that disagree: a check with 2 in the result and 9 in
// the stats must show 2. Large numbers are grouped with a non-breaking space, hence the escape in
// the expected text.
it.each<[(task: SidecarTask) => string, Partial<SidecarTask>, string]>([
  [titleOf, { payload: check }, 'Проверка без отправки · QA'],
  [titleOf, { payload: check, platform: 'hh' }, 'QA'],
  [
    titleOf,
    { payload: { query: JOB }, result: { vacancy_results: [{ title: 'QA Lead', url: JOB }] } },
    'QA Lead',
  ],
  [titleOf, { payload: { query: JOB } }, JOB],
  [targetLabel, { payload: check }, '21 вакансия'],
  [targetLabel, { kind: 'networking', payload: { limit: 3 } }, '3 контакта'],
  [stateLabel, { state_label: 'captcha' }, 'Ожидает решения капчи'],
  [stateLabel, { state_label: 'manual_submit' }, 'Нужно действие'],
  // After the end of a task, its last step no longer counts.
  [stateLabel, { ...failed, state_label: 'running' }, 'Ошибка'],
  [stateLabel, { ...failed, result: { recovered_to: 'b' } }, 'Восстановлена'],
  [
    issueOf,
    { ...failed, error: 'auth_required' },
    'Сессия LinkedIn истекла — войди заново на главном экране.',
  ],
  [issueOf, { ...failed, error: 'constructor' }, 'constructor'],
  [
    issueOf,
    { state: 'queued', waiting_reason: 'platform_lane_busy', error: 'network' },
    'LinkedIn занят другой задачей — эта задача ждёт своей очереди.',
  ],
  [
    attentionOf,
    { attention: { type: 'network', message: '' } },
    'Нет связи с сервером Zelvora. Проверь интернет и повтори.',
  ],
  [attentionOf, { attention: {} }, 'Открой рабочее окно браузера и заверши действие.'],
  [
    statsText,
    { payload: check, result: { checked: 2, needs_input: 1 }, stats: { checked: 9 } },
    '2 готово · 1 нужны ответы · 0 нужно резюме · 0 ошибок',
  ],
  [
    statsText,
    { stats: { applied: 11, skipped: 12345, errors: 1 } },
    '11 откликов · 12\u00a0345 пропущено · 1 ошибка',
  ],
  [statsText, {}, ''],
  [
    statsText,
    {
      kind: 'networking',
      result: { skip_reasons: { discovered: 4, invites_sent: 2 } },
      stats: { discovered: 9 },
    },
    '4 найдено · 2 инвайта',
  ],
])('%o says of %j: %s', (words, fields, text) => {
  expect(words(task(fields))).toBe(text)
})

it('says how to send what the last check has found ready', async () => {
  const ready = { platform: 'linkedin', kind: 'apply', payload: check, result: { checked: 20 } } as const
  const sidecar = fakeSidecar()
  // Both are finished checks with 20 forms ready and differ in their creation time, so only their
  // age can decide which one gives advice.
  sidecar.tasks = [
    { ...ready, task_id: 'old', state: 'completed', created_at: '2026-01-01T10:00:00Z' },
    { ...ready, task_id: 'new', state: 'completed', created_at: '2026-01-02T10:00:00Z' },
  ]
  await initAuth()
  const store = useRunStore()
  // Fills the store from the fake sidecar, so the tasks must be set before this.
  await store.init()
  // Sorting the lines makes the comparison independent of the store's order and puts "new" before
  // "old", on which the index 0 below relies.
  const steps = () => store.tasks.map((each) => `${each.task_id}: ${nextStepOf(each)}`).sort()
  store.easyApplyDryRun = true
  expect(steps()).toEqual([
    'new: Чтобы отправить отклики, выключи «Проверить без отправки» и запусти ещё раз.',
    'old: ',
  ])
  // The advice follows the current setting of the form and not the payload of the check, so
  // switching it changes the text for the same task.
  store.easyApplyDryRun = false
  expect(steps()[0]).toBe('new: Чтобы отправить отклики, запусти ещё раз.')
  resetRunStore()
})

it('no longer asks for a sign-in that has happened since', () => {
  const expired = task({ ...failed, error: 'auth_required', platform: 'avito' })
  // Avito occurs in no other case here, while the table expects the LinkedIn session to be still
  // expired.
  noteNewSession('avito')
  expect(issueOf(expired)).toBe('Вход в Avito обновлён — задачу можно повторить.')
})
