/*
 * Tests the page that lists past reviews and applied edits of a resume, and above all the rollback
 * of an edit. A fake service answers from `edits` and `account`, which the tests change to play
 * what happens on the server meanwhile, and `special` replaces single answers. A rollback takes
 * two presses, and its outcome is read from the text and from how many buttons still offer one.
 * The last test checks the wording of times and sections without a page.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createApi } from '@shared/api'
import { fmtTime, summaryText } from '@shared/components/resumeHistory/editTexts'
import { settingsQuery } from '@shared/lib/serverQueries'
import { notifyServerStateEvent } from '@shared/lib/serverStateBus'
import { fakeService, json, type RecordedCall } from '../../../test/ui/fakeService'
import ResumeHistory from './ResumeHistory.vue'

const review = (id: number) => ({ id, created_at: '2026-12-31T10:00:00', resume_snippet: `Резюме ${id}` })

let edits: { id: number; restored_at?: string; [key: string]: unknown }[]
/** The active HH account. */
let account: number
/** Takes the place of an answer. */
let special: Record<string, () => Response | object | Promise<Response | object>>

beforeEach(() => {
  // Rollbacks and loaded settings can outlive a page, so each test starts from an ended session to
  // get nothing from the one before.
  notifyServerStateEvent('session-reset')
  // Created at the present moment, which keeps both edits within the day in which a rollback is
  // offered.
  edits = [1, 2].map((id) => ({
    id,
    source: 'pre_fix',
    source_label: 'Правка',
    created_at: new Date().toISOString(),
  }))
  special = {}
  account = 1
  createApi(() => 'Bearer token')
})
afterEach(() => createApi(() => ''))

function answer({ method, path }: RecordedCall) {
  // Keys leave out `/api` but keep the query, so one page of reviews can fail while the other
  // still loads.
  const own = special[`${method} ${path.replace('/api', '')}`]
  if (own) return own()
  if (path === '/api/roast/history?offset=0') return { items: [review(3), review(2)], has_more: true }
  // Review 2 comes on both pages, as happens when the list shifts between two requests.
  if (path === '/api/roast/history?offset=2') return { items: [review(2), review(1)], has_more: false }
  if (path.startsWith('/api/roast/history/'))
    return { item: { roast_result: `Разбор № ${path.split('/').at(-1)}` } }
  if (path === '/api/resume-history') return { snapshots: edits }
  if (path === '/api/settings') return { ok: true, filters: {}, hh_session_id: account }
  return { ok: true }
}

async function openPage() {
  fakeService(answer)
  const page = mount(ResumeHistory, { attachTo: document.body })
  await flushPromises()
  // Matches a part of the text, so "Откатить" finds each edit that can be rolled back, but neither
  // "Подтвердить откат" nor "Откатываю…".
  const buttons = (name: string) => page.findAll('button').filter((button) => button.text().includes(name))
  return {
    page,
    buttons,
    async press(name: string) {
      await buttons(name)[0]?.trigger('click')
      await flushPromises()
    },
  }
}

it('skips reviews that the next page repeats, and keeps the list when that page fails', async () => {
  special['GET /roast/history?offset=2'] = () => json({}, 500)
  const { page, buttons, press } = await openPage()
  await press('Ещё разборы')
  expect(page.text()).toContain('Не удалось загрузить разборы')
  expect(buttons('Разбор от')).toHaveLength(2)
  // The retry asks for the same offset again and now gets the usual page. Its review 2 is already
  // listed, so just review 1 is added.
  special = {}
  await press('Повторить загрузку')
  expect(buttons('Разбор от').map((button) => /Резюме \d/.exec(button.text())?.[0])).toEqual([
    'Резюме 3',
    'Резюме 2',
    'Резюме 1',
  ])
})

it('shows only the review that was opened last', async () => {
  let finish!: (late: object) => void
  special['GET /roast/history/3'] = () => new Promise((resolve) => (finish = resolve))
  const { page, press } = await openPage()
  await press('Резюме 3')
  await press('Резюме 2')
  // The answer for review 3 comes after review 2 is on screen and has to be dropped.
  finish({ item: { roast_result: 'Опоздавший' } })
  await flushPromises()
  expect(page.text()).toContain('Разбор № 2')
  expect(page.text()).not.toContain('Опоздавший')
})

it.each([
  ['is refused', () => ({ ok: false }), 'Не удалось откатить правку', 2],
  [
    'is done although the answer is lost',
    () => {
      // The server carries out the rollback, then the answer fails. The error alone would suggest
      // that nothing happened, so the page has to look at the list again to find out.
      edits = edits.map((edit) => (edit.id === 1 ? { ...edit, restored_at: new Date().toISOString() } : edit))
      return json({}, 502)
    },
    'откачено сегодня',
    1,
  ],
])('tells how a rollback ended that %s', async (_, result, shown, left) => {
  special['POST /resume-history/1/restore'] = result
  const { page, buttons, press } = await openPage()
  await press('Откатить')
  await press('Подтвердить откат')
  expect(page.text()).toContain(shown)
  expect(buttons('Откатить')).toHaveLength(left)
  // One message of trouble for the refusal, where 2 buttons are left, and none for the rollback
  // that was done, where 1 is left.
  expect(page.findAll('.trouble')).toHaveLength(left - 1)
})

it('rolls nothing back after another HH account has become active on the website, and says so', async () => {
  const restore = vi.fn(() => ({ ok: true }))
  special['POST /resume-history/1/restore'] = restore
  const { page, press } = await openPage()
  // Loads the settings with account 1, so there is an account to compare with when the rollback is
  // confirmed.
  await settingsQuery.refresh()
  await press('Откатить')
  // The switch falls between the two presses. The confirmation has to check the account before it
  // sends anything, since edit 1 belongs to the former one.
  account = 2
  edits = []
  await press('Подтвердить откат')
  expect(restore).not.toHaveBeenCalled()
  expect(page.text()).toContain('Аккаунт HH сменился, поэтому ничего не сделано.')
  expect(page.text()).toContain('Пока нет применённых правок')
})

it('still knows a rollback when its user returns from another page', async () => {
  let finish!: (answer: object) => void
  special['POST /resume-history/1/restore'] = () => new Promise((resolve) => (finish = resolve))
  const first = await openPage()
  await first.press('Откатить')
  await first.press('Подтвердить откат')
  first.page.unmount()
  const { page, buttons } = await openPage()
  // The new page shows edit 1 as being rolled back and offers no second rollback of it; the one
  // button left is for edit 2.
  expect([buttons('Откатываю…'), buttons('Откатить')].map((each) => each.length)).toEqual([1, 1])
  // `edits` never gets a `restored_at` here, so the mark that follows has to come from the outcome
  // of the request that the first page began.
  finish({ ok: true })
  await flushPromises()
  expect(page.text()).toContain('откачено сегодня')
  expect(buttons('Откатить')).toHaveLength(1)
})

it('offers no rollback after a day', async () => {
  const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString()
  // One edit on either side of the limit: 23 hours old can still be rolled back, 25 hours old
  // cannot.
  edits = edits.map((edit) => ({ ...edit, created_at: hoursAgo(edit.id === 1 ? 23 : 25) }))
  const { buttons } = await openPage()
  expect(buttons('Откатить')).toHaveLength(1)
})

it('words the time and the sections of an edit', () => {
  // The night when clocks go forward has 23 hours: "yesterday" is a matter of the calendar.
  const now = new Date(2026, 2, 30, 0, 30)
  vi.setSystemTime(now)
  const at = (day: number, hour: number, minute: number) =>
    fmtTime(new Date(2026, 2, day, hour, minute).toISOString(), now)
  expect([at(30, 0, 5), at(29, 0, 10), at(28, 23, 59)]).toEqual([
    'сегодня 00:05',
    'вчера 00:10',
    '28.03, 23:59',
  ])
  // A count of 0 is still named, while false and a missing summary both give a dash.
  expect([
    summaryText({ title: true, about: true, experience: 0 }),
    summaryText({ skills: false }),
    summaryText(null),
  ]).toEqual(['заголовок, О себе, опыт (0)', '—', '—'])
})
