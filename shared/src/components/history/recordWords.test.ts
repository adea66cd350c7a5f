/*
 * Checks the label and the texts of a record's details, for letters, reasons and questionnaire
 * answers. The same record goes through `applicationDetailMessage` and `rawReason`, since the page
 * shows the raw text below its explanation.
 */
import { expect, it } from 'vitest'
import { applicationDetailMessage, detailsLabel, rawReason } from './recordWords'

const answers = [{ question: 'Когда готовы выйти?', answer: 'Завтра' }]
const UNCONFIRMED = 'Could not confirm application: timeout'

it.each([
  [{ status: 'applied', cover_letter: 'Здравствуйте!' }, 'Сопроводительное письмо'],
  [{ status: 'applied', reason: 'ignored' }, ''],
  [{ status: 'applied', questionnaire_answers: answers }, 'Ответы на анкету работодателя (1)'],
  [{ status: 'error', reason: 'x' }, 'Причина ошибки'],
  [{ status: 'already_applied', cover_letter: 'x' }, 'Почему пропущено'],
])('names the details of %o “%s”', (record, label) => {
  expect(detailsLabel({ id: 1, ...record })).toBe(label)
})

// `^(?!Could)` accepts any wording except the raw text itself, so the explanation can be reworded
// freely. The last column is empty for texts in `reason`, because `rawReason` reads only
// `cover_letter`.
it.each([
  ['explains a known reason', { status: 'error', cover_letter: UNCONFIRMED }, /^(?!Could)/, UNCONFIRMED],
  [
    'offers no retry on LinkedIn',
    { status: 'error', cover_letter: UNCONFIRMED, platform: 'linkedin' },
    /^Не удалось подтвердить/,
    UNCONFIRMED,
  ],
  ['keeps an unknown one', { status: 'error', cover_letter: 'Page crashed' }, /^Page crashed$/, ''],
  ['explains a known `reason`', { status: 'skipped', reason: UNCONFIRMED }, /^(?!Could|Отклик проп)/, ''],
  ['replaces an unknown `reason`', { status: 'skipped', reason: 'Page crashed' }, /^Отклик пропущен\./, ''],
  ['… also after an error', { status: 'error', reason: 'Page crashed' }, /^Не удалось подтвердить/, ''],
])('%s', (_, record, message, raw) => {
  expect(applicationDetailMessage({ id: 1, ...record })).toMatch(message)
  expect(rawReason({ id: 1, ...record })).toBe(raw)
})
