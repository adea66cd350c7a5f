/*
 * Checks that explain finds the text of a known code, thrown as an Error or as a string, and
 * otherwise gives the general message.
 */
import { expect, it } from 'vitest'
import { explain } from './writingErrors'

const UNKNOWN = /^Не удалось выполнить действие/

// "constructor" is inherited by plain objects, so a bare property lookup would take it for a code.
it.each([
  [new Error('revision_conflict'), /^Документ изменён в другом окне/],
  ['auth_required', /^Для доступа к черновикам/],
  [new Error('constructor'), UNKNOWN],
  [new Error('Failed to fetch'), UNKNOWN],
  [new DOMException('signal timed out', 'TimeoutError'), UNKNOWN],
])('explains %s', (failure, text) => {
  expect(explain(failure)).toMatch(text)
})
