/*
 * Mounts the summary of the last run with reports written by hand and checks the explanation, the
 * setting that it offers to change and the targets of its links. The router link is a stub, so a
 * target can be read as a prop without a router. Account 3 is the current one unless a test says
 * otherwise, and the owner is always 9.
 */
import { mount, RouterLinkStub } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import type { LastApplyReport } from '@shared/api'
import LastRunSummary from './LastRunSummary.vue'

vi.mock('vue-router', () => ({ RouterLink: RouterLinkStub }))

const show = (report: LastApplyReport, currentSessionId: number | null = 3) =>
  mount(LastRunSummary, { props: { report, currentSessionId, ownerId: 9 } })

it.each<[string, LastApplyReport, RegExp, string | undefined]>([
  ['the stop reason', { stats: { stop_reason: 'target_reached' } }, /План откликов выполнен/, undefined],
  [
    'the state before the stop reason',
    { state: 'error', message: 'Session expired', stats: { stop_reason: 'filtered' } },
    /Остановлен с ошибкой.*подключите аккаунт заново/s,
    'search_mode',
  ],
  [
    'a match score that is too high',
    { stats: { stop_reason: 'dedup', skip_reasons: { match_score_below_threshold: 3, later_code: 2 } } },
    /порога: 3.*не распознана: 2/s,
    'match_score',
  ],
  ['what is missing in an old report', { state: 'done', stats: { skipped: -1 } }, /не сохранена/, undefined],
])('explains %s, and offers the setting that would help', async (_what, report, words, setting) => {
  // The same account as the current one, because the button for the criteria is not expected for a
  // run of another account.
  const card = show({ hh_session_id: 3, ...report })
  expect(card.text()).toMatch(words)
  // The old report has `skipped: -1`, which is no valid count and must not be displayed.
  expect(card.text()).not.toMatch('-1')
  const change = card.findAll('button').find((button) => button.text() === 'Изменить критерии')
  // Without the button nothing is clicked or emitted, and the comparison below gets the undefined
  // that such cases expect.
  await change?.trigger('click')
  expect(card.emitted('editCriteria')?.[0]?.[1]).toBe(setting)
})

it('links to the history of the account that the run used, and says when that is another one', () => {
  const links = (report: LastApplyReport) =>
    show(report)
      .findAllComponents(RouterLinkStub)
      .map((link) => [link.text(), link.props('to')])
  const report = { hh_session_id: 7, stats: { error: 2, stop_reason: 'filtered' } }
  expect(show(report).text()).toMatch(/Другой аккаунт · №7(?!.*Изменить критерии)/s)
  expect(links(report)).toEqual([
    ['Выбрать аккаунт', '/hh-accounts'],
    ['История откликов', { path: '/applications', query: { session_id: '7', owner_id: '9' } }],
    [
      'Разобрать ошибки',
      { path: '/applications', query: { session_id: '7', owner_id: '9', status: 'error' } },
    ],
    ['Проверить ответы', '/replies'],
  ])
  // Without a session id in the report, the history link has no filter at all, not even the owner.
  expect(links({})[1]).toEqual(['История откликов', { path: '/applications', query: {} }])
})
