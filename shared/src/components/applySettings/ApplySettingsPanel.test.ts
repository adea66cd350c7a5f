/*
 * Mounts the real settings panel with its controller and résumé list on top of a fake service, and
 * checks it through the page: focus, open sections, emitted events and requests. The open helper
 * builds the whole set for a test and takes props that replace the defaults. The controller and
 * the list live in an effect scope that is stopped after each test.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type EffectScope, effectScope, reactive } from 'vue'
import { useResumeList } from '@shared/composables/useResumeList'
import { freshFilters } from '@shared/lib/accountFilters'
import { fakeService, type RecordedCall } from '../../../../test/ui/fakeService'
import ApplySettingsPanel from './ApplySettingsPanel.vue'
import { useApplySettingsController } from './useApplySettingsController'

let calls: RecordedCall[]
let scope: EffectScope

beforeEach(() => {
  const items = [
    { id: 4, company_name: 'Вектор' },
    { id: 5, company_name: 'Рога и Копыта' },
  ]
  // Each GET gets the same two companies, whatever its path; other methods just succeed.
  calls = fakeService(({ method }) => (method === 'GET' ? { items } : { ok: true }))
  scope = effectScope()
})
afterEach(() => scope.stop())

const ACCOUNT = { id: 7, email: 'anna@example.com', is_valid: true }

function open(props: object = {}) {
  const controller = scope.run(() => useApplySettingsController(vi.fn()))!
  const resumes = scope.run(() => useResumeList({ onDemand: true }))!
  const filters = reactive(freshFilters())
  const panel = mount(ApplySettingsPanel, {
    props: { controller, filters, hhSession: ACCOUNT, resumes, ...props },
    attachTo: document.body,
    global: { stubs: { RouterLink: true } },
  })
  const isOpen = (id: string) =>
    panel.get(`[data-section-id="${id}"] .fold`).attributes('aria-expanded') === 'true'
  return { panel, controller, filters, isOpen }
}

// Each row gives a settings key, the section that must open, the target that must be returned and
// the accessible name of the focused control. The last key is one the panel doesn't know, and it
// must lead to the search mode.
it.each([
  ['ignore_ai_cover_letter_filter', 'quality', 'ai_relevance', 'AI-фильтр релевантности по названию'],
  ['exclude_in_description', 'quality', 'exclude_in_description', 'Исключать и по описанию'],
  ['salary_max', 'reach', 'salary', 'Зарплата от'],
  ['from_a_newer_server', 'reach', 'search_mode', 'Точный'],
])('leads from "%s" to its control', async (key, section, target, name) => {
  const { panel, isOpen } = open()
  expect(await panel.vm.focusTarget(key)).toBe(target)
  const control = document.activeElement!
  // A control is named either by another element or by itself. Without aria-labelledby the lookup
  // of '' finds nothing, and the control's own label or text is compared.
  const words = document.getElementById(control.getAttribute('aria-labelledby') ?? '') ?? control
  expect([isOpen(section), words.getAttribute('aria-label') ?? words.textContent.trim()]).toEqual([
    true,
    name,
  ])
})

it('opens the section of a first restriction, and leaves closing it to the user', async () => {
  const { panel, filters, isOpen } = open()
  expect(isOpen('quality')).toBe(false)
  filters.exclude_keywords = 'стажёр'
  await flushPromises()
  expect(isOpen('quality')).toBe(true)
  // Removing the restriction must not fold the section again.
  filters.exclude_keywords = ''
  await flushPromises()
  // Opening by the panel itself emits nothing; the click below shows that the event is for
  // sections the user opens.
  expect([isOpen('quality'), panel.emitted('sectionOpened')]).toEqual([true, undefined])
  await panel.get('[data-section-id="cover_letter"] .fold').trigger('click')
  expect(panel.emitted('sectionOpened')).toEqual([['cover_letter']])
})

it('takes a company off the list by its entry', async () => {
  const { panel, controller } = open()
  // The account is set after mounting, and its id has to come back as hh_session_id in the DELETE
  // request.
  controller.state.account = 7
  await flushPromises()
  await panel.get('[aria-label="Удалить Рога и Копыта"]').trigger('click')
  await flushPromises()
  // Leaves out the reads, so the check covers the changes alone: exactly one, for entry 5 and not
  // for its neighbour 4.
  const changes = calls.filter(({ method }) => method !== 'GET')
  expect(changes.map(({ method, path }) => `${method} ${path}`)).toEqual([
    'DELETE /api/blacklist/5?hh_session_id=7',
  ])
})

// No account, an expired session and a valid one. The second value is looked for in the section's
// header, the third must be the whole text of a button inside it.
it.each([
  [null, 'Не подключён', 'hh.ru не подключён'],
  [{ ...ACCOUNT, is_valid: false }, 'Сессия истекла', 'anna@example.com — сессия истекла'],
  [ACCOUNT, 'Подключён', 'anna@example.com'],
])('says how the account stands', async (hhSession, status, line) => {
  const { panel } = open({ hhSession })
  const section = panel.get('[data-section-id="account"]')
  expect(section.get('.fold').text()).toContain(status)
  const row = section.findAll('button').find((button) => button.text() === line)!
  await row.trigger('click')
  // In all three states the row leads to the HH page, with one event for one click.
  expect(panel.emitted('navigateHh')).toHaveLength(1)
})
