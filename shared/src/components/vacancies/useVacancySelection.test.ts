/*
 * Checks when the function returned by `moveOn` may reopen a vacancy. The list keeps all three
 * throughout, so only the user's action decides.
 */
import { expect, it } from 'vitest'
import { effectScope, ref } from 'vue'
import { useVacancySelection, type VacancySelection } from './useVacancySelection'

// `choose(2)` leaves the selection as it was, yet still counts as the user's choice and cancels
// the return to 1.
it.each<[string, (selection: VacancySelection) => unknown, number]>([
  ['does nothing', () => {}, 1],
  ['opens another vacancy', ({ choose }) => choose(3), 3],
  ['opens the one that has taken its place', ({ choose }) => choose(2), 2],
  ['opens another list', ({ fold }) => fold(), 2],
])('a vacancy that could not be removed opens again if the user %s', (_, act, opened) => {
  const list = [1, 2, 3].map((id) => ({ id, title: '', created_at: '', tech_stack: [] }))
  const selection = effectScope().run(() => useVacancySelection(() => list, ref(true)))!
  const comeBack = selection.moveOn(1)
  expect(selection.selected?.id).toBe(2)
  act(selection)
  comeBack()
  expect(selection.selected?.id).toBe(opened)
})
