/*
 * Checks which skipped or failed applications leave the user a step on HH, where that step leads
 * and which attempts still count. Each test varies one base record, whose `cover_letter` carries
 * the reason for the stop.
 */
import { expect, it } from 'vitest'
import type { ApplicationRecord } from '@shared/api'
import {
  hhVacancyId,
  manualActionEventMetadata,
  manualActionForApplication,
  pendingManualApplicationActions,
} from './manualApplicationAction'

const record = (values: Partial<ApplicationRecord>): ApplicationRecord => ({
  id: 37,
  vacancy_id: '512',
  status: 'skipped',
  cover_letter: 'Skipped: required questions',
  applied_at: '2026-03-01T10:00:00Z',
  ...values,
})

// The id wins if it is all digits, otherwise the address is searched, ignoring case. "7x" is
// refused because the digits must end at "&", "#" or the end of the address.
it.each([
  [' 456 ', '', '456'],
  [456, '', '456'],
  ['', 'https://example.com/Vacancy/456?from=list', '456'],
  ['abc', 'https://example.com/response?x=1&vacancyid=789', '789'],
  ['', 'https://example.com/response?vacancyId=7x', undefined],
  [null, null, undefined],
])('finds the number of a vacancy in %o and %o', (vacancy_id, vacancy_url, id) => {
  expect(hhVacancyId(record({ vacancy_id, vacancy_url }))).toBe(id)
})

// Reasons match in any case. The third one also contains "required questions", but the rule for
// the form stands earlier in the list and wins.
it.each([
  ['Skipped: required questions', 'questions'],
  ['FORM VALIDATION: salary', 'questions'],
  ['HH response form needs manual completion: required questions', 'hh_form'],
  ['Skipped: VISIBILITY_GATE', 'resume_visibility'],
  ['Это резюме скрыто от этого работодателя', 'resume_visibility'],
  ['HH requires additional profile data', 'profile_data'],
  ['Configured resume could not be selected', 'resume_selection'],
  ['Session expired', undefined],
])('“%s” leads to the step %s', (cover_letter, kind) => {
  expect(manualActionForApplication(record({ cover_letter }))?.kind).toBe(kind)
})

it('offers HH’s own form, and only where it can help', () => {
  // Whatever address the record has.
  const step = manualActionForApplication(record({ platform: '', vacancy_url: 'https://example.com/' }))
  expect(step?.url).toBe('https://hh.ru/applicant/vacancy_response?vacancyId=512&hhtmFrom=vacancy')
  // Each change breaks one condition. Without an id the base record has no address to fall back
  // on, and the last one shows that `reason` isn't read.
  for (const other of [
    { platform: 'linkedin' },
    { status: 'applied' },
    { status: 'already_applied' },
    { vacancy_id: '' },
    { cover_letter: null, reason: 'Skipped: required questions' },
  ])
    expect(manualActionForApplication(record(other))).toBeUndefined()
})

it('keeps only the latest attempt at each vacancy', () => {
  const at = (time: string, values = {}) => record({ applied_at: `2026-03-01T${time}:00Z`, ...values })
  const first = at('10:00')
  const second = at('11:00', { status: 'error' })
  const other = at('10:30', { vacancy_id: '600' })
  // Counts as time 0, so any attempt with a readable time replaces it.
  const unreadable = record({ applied_at: 'soon' })
  const open = (...records: ApplicationRecord[]) =>
    pendingManualApplicationActions(records).map(({ item }) => item)

  // The attempt at 11:00 replaces those at the same vacancy, and the other vacancy from 10:30
  // follows it.
  expect(open(unreadable, first, other, second)).toEqual([second, other])
  // The latest attempt was sent, which closes the steps of both earlier ones.
  expect(open(first, second, at('12:00', { status: 'applied' }))).toEqual([])
  // At equal times the record that comes first stays; the different id tells the two apart.
  const twin = at('10:00', { id: 38 })
  expect(open(first, twin)).toEqual([first])
})

it('describes a step without any text of the vacancy', () => {
  const questions = record({})
  const action = manualActionForApplication(questions)
  // Also narrows the type, since the next call doesn't accept undefined.
  if (!action) throw new Error('no step')
  expect(manualActionEventMetadata(questions, action, 'history')).toBe(
    'history|questions|vacancy=512|application=37|radar=none',
  )
})
