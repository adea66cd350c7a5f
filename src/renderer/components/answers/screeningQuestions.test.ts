/*
 * Checks how questions and answers are worded for the user, and which choices a question offers.
 */
import { expect, it } from 'vitest'
import type { LinkedInAnswer } from '@/lib/SidecarClient'
import { answerChoices, answerLabel, questionLabel } from './screeningQuestions'

const options = [{ value: '1', label: 'Yes' }]

it('reads a repeated label once', () => {
  // Trimming also removes the "\r", so both copies of the label are equal and the first one stays.
  expect(questionLabel(' Notice period? \r\n\nNotice period?\nIn weeks')).toBe('Notice period? In weeks')
})

it.each<[LinkedInAnswer, string]>([
  [true, 'Подтверждено'],
  [false, 'Нет'],
  ['1', 'Yes'],
  ['6 лет', '6 лет'],
])('words the answer %j', (answer, words) => {
  const question = { label: '', options }
  // "1" is the value of an option and reads as its label. "6 лет" matches none and is shown as
  // typed.
  expect(answerLabel({ key: '', scope: '*', source: 'user', revision: 1, question, answer })).toBe(words)
})

it.each([
  ['select', true, ['1']],
  ['combobox', true, ['1']],
  ['checkbox', true, [true]],
  ['checkbox', false, [true, false]],
  ['text', true, undefined],
])('offers for a %s (required: %s) the choices %j', (kind, required, values) => {
  const question = { label: '', kind, options, required }
  const asked = { id: 1, vacancy_url: '', title: '', question, answer: null, revision: 1, can_remember: true }
  // A required checkbox offers no refusal. A text question has null for its choices, which the
  // optional call turns into undefined.
  expect(answerChoices(asked)?.map(({ value }) => value)).toEqual(values)
})
