/*
 * Runs `saveSettings` against a fake server whose stored settings and answer to a write are set
 * separately, so a test can let the two disagree. A write can thus be refused, lost or left
 * unconfirmed while the stored state has changed fully, partly or not at all. The tests then check
 * which keys the error reports as unsaved, and that a change of account stops the write.
 */
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import type { SettingsPatch } from '@shared/api'
import { fakeService, json, type RecordedCall } from '../../../test/ui/fakeService'
import { filtersPayload, freshFilters } from './accountFilters'
import { HhAccountChanged } from './requireHhAccount'
import { saveSettings, SettingsNotSaved } from './saveSettings'
import { settingsQuery } from './serverQueries'
import { resetServerQueries } from './serverQuery'
import { onServerStateEvent } from './serverStateBus'

const PATCH: SettingsPatch = {
  ...filtersPayload({ ...freshFilters(), salary_min: 200_000 }, { mode: 'off', text: '' }),
  selected_resume_url: 'https://hh.ru/resume/b',
}

/**
 * What a GET of the settings returns, both before the write and when it is read back.
 */
let held: object
/**
 * A function, so that a write can change `held` at the moment it arrives and then answer something
 * else.
 */
let answer: () => Response | object
let calls: RecordedCall[]

beforeEach(() => {
  // The queries live as long as the module, so an answer cached by one test would otherwise serve
  // the next.
  resetServerQueries()
  held = { filters: {}, hh_session_id: 1, selected_resume_url: 'https://hh.ru/resume/a' }
  answer = () => ({ ok: true })
  calls = fakeService(({ method, path }) => {
    if (path !== '/api/settings') return {}
    return method === 'GET' ? held : answer()
  })
})

/**
 * The salary matches the patch, so in the rows that store these filters `salary_min` doesn't count
 * as unsaved.
 */
const savedFilters = { ...freshFilters(), salary_min: 200_000, remote_only: null, work_format: [] }
const RESUME = ['selected_resume_url']
const ALL = Object.keys(PATCH)
it.each<[string, () => Response | object, object, string[], string]>([
  [
    'refused a part',
    () => ({ ok: false, error: 'Нет резюме' }),
    { filters: savedFilters },
    RESUME,
    'Нет резюме',
  ],
  ['saved a part, answer lost', () => json({}, 502), { filters: savedFilters }, RESUME, ''],
  ['saved all, answer lost', () => json({}, 502), { ...PATCH, filters: savedFilters }, [], ''],
  ['confirmed nothing', () => ({}), {}, ['salary_min', 'selected_resume_url'], ''],
  [
    'saved nothing, since no account is connected',
    () => ({ ok: false, reason: 'no_active_session' }),
    {},
    ['salary_min', 'selected_resume_url'],
    'Подключите HH-аккаунт, чтобы сохранить фильтры',
  ],
])('finds out what the server holds: %s', async (_title, put, after, unsaved, message) => {
  // The stored state changes only when the write arrives; whatever is read before it still sees
  // account 1 with its old settings.
  answer = () => {
    held = { ...held, use_cover_letter: false, ...after }
    return put()
  }
  const failure = await saveSettings(PATCH, 1).catch((reason: unknown) => reason)
  // A lost answer is no failure if the read finds everything stored: the promise then resolves
  // with undefined.
  if (unsaved.length === 0) return expect(failure).toBeUndefined()
  expect(failure).toBeInstanceOf(SettingsNotSaved)
  // The set keeps the key order of the patch, which this comparison depends on.
  expect([...(failure as SettingsNotSaved).unsaved]).toEqual(unsaved)
  if (message) expect((failure as Error).message).toBe(message)
})

it('counts everything as unsaved when the settings can’t be read afterwards', async () => {
  answer = () => {
    // This answer can't be read as settings, so each key becomes uncertain, and `heldOf` gives a
    // truthy marker in place of the null that was sent.
    held = { ok: false }
    return json({}, 502)
  }
  const failure = (await saveSettings(PATCH, 1).catch((reason: unknown) => reason)) as SettingsNotSaved
  expect([...failure.unsaved]).toEqual(ALL)
  // A form stays unsaved then, also with the value from before the edit.
  expect(failure.heldOf({ salary_min: null }).salary_min).toBeTruthy()
})

it('writes nothing to another account, and tells the window of it once', async () => {
  // Loads the settings of account 1 first, so that the window has an account to be switched from.
  await settingsQuery.ensure()
  const announced = vi.fn()
  onTestFinished(onServerStateEvent(announced))
  held = { ...held, hh_session_id: 2 }
  await expect(saveSettings(PATCH, 1)).rejects.toBeInstanceOf(HhAccountChanged)
  await expect(saveSettings(PATCH, 1)).rejects.toBeInstanceOf(HhAccountChanged)
  expect(calls.every(({ method }) => method === 'GET')).toBe(true)
  expect(announced.mock.calls).toEqual([['hh-session-switched']])
})
