import { flushPromises, mount, type VueWrapper } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { reactive } from 'vue'
import { DEFAULT_AVITO_FILTERS, DEFAULT_FILTERS, DEFAULT_LINKEDIN_FILTERS } from '@/stores/run'
import AvitoFiltersPanel from './AvitoFiltersPanel.vue'
import FiltersPanel from './FiltersPanel.vue'
import LinkedInFiltersPanel from './LinkedInFiltersPanel.vue'

const press = (panel: VueWrapper, ...names: string[]) =>
  names.reduce<Promise<unknown>>(async (before, name) => {
    await before
    await panel
      .findAll('button')
      .find((button) => button.text() === name)!
      .trigger('click')
  }, Promise.resolve())

function fieldOf(panel: VueWrapper, label: string) {
  const named = panel.findAll('label').find((element) => element.text() === label)!
  return panel.get<HTMLInputElement>(named.attributes('for') ? `[id="${named.attributes('for')}"]` : 'none')
}

it('writes what is chosen into the record itself, members that it does not know kept', async () => {
  const filters = reactive({ ...DEFAULT_FILTERS, schedule_types: 'old', from_the_sidecar: 1 })
  const panel = mount(FiltersPanel, { props: { modelValue: filters }, attachTo: document.body })
  await press(panel, 'Гибрид', 'Удалённо', 'Готовы оформить по ГПХ', 'Только трудовой договор', 'Широкий')
  await press(panel, 'Только трудовой договор')
  await fieldOf(panel, 'От, ₽').setValue('155000')
  await fieldOf(panel, 'До, ₽').setValue('-1')
  await fieldOf(panel, 'Исключить слова (через запятую)').setValue('один два три ')
  expect(panel.text()).toContain('Похоже на список без запятых')
  expect(panel.text()).not.toContain('Чёрный список')
  expect(filters).toEqual({
    ...DEFAULT_FILTERS,
    work_format: 'HYBRID,REMOTE',
    search_mode: 'wide',
    salary_min: 155_000,
    exclude_keywords: 'один два три ',
    schedule_types: 'old',
    from_the_sidecar: 1,
  })
})

it.each([
  ['HH', FiltersPanel, DEFAULT_FILTERS],
  ['Avito', AvitoFiltersPanel, DEFAULT_AVITO_FILTERS],
  ['LinkedIn', LinkedInFiltersPanel, DEFAULT_LINKEDIN_FILTERS],
])('shows the %s panel for a record of lists, numbers and nothing', (_board, panel, defaults) => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.stubGlobal('fetch', () => Promise.reject(new Error('offline')))
  for (const odd of [null, 7, ['REMOTE', 'X'], undefined]) {
    const record = Object.fromEntries(Object.keys(defaults).map((key) => [key, odd]))
    const shown = mount(panel, { props: { modelValue: record as never } })
    expect(shown.findAll('[role="group"]').length).toBeGreaterThan(6)
    shown.unmount()
  }
  warn.mockRestore()
})

it('hands a changed list of companies over, and keeps the typed name until it has been saved', async () => {
  const panel = mount(FiltersPanel, {
    props: { modelValue: reactive({ ...DEFAULT_FILTERS }), blacklist: ['Ромашка'] },
    attachTo: document.body,
  })
  const name = panel.get<HTMLInputElement>('[aria-label="Название компании"]')
  const enter = async (text: string) => {
    await name.setValue(text)
    await name.trigger('keydown', { key: 'Enter' })
  }
  const saved = () => (panel.emitted<[string[]]>('saveBlacklist') ?? []).map(([companies]) => companies)
  await enter(' РОМАШКА ')
  expect([saved(), name.element.value]).toEqual([[], ''])

  await enter('  Рога   и копыта ')
  expect([saved(), name.element.value]).toEqual([[['Ромашка', 'Рога и копыта']], '  Рога   и копыта '])
  await panel.setProps({ blacklistSaving: true })
  await panel.get('[aria-label="Удалить Ромашка"]').trigger('click')
  expect(saved()).toHaveLength(1)
  await panel.setProps({ blacklistSaving: false, blacklist: saved()[0]! })
  await flushPromises()
  expect(name.element.value).toBe('')
  expect(document.activeElement).toBe(name.element)
})

it('copies the HH settings only after they have been seen', async () => {
  const config = { query_default: 'analyst', filters: { remote_only: true }, blacklist: [] }
  const fetch = vi.fn()
  fetch.mockResolvedValueOnce(Response.json({ detail: 'Сначала войдите' }, { status: 401 }))
  fetch.mockImplementation(() => Promise.resolve(Response.json(config)))
  vi.stubGlobal('fetch', fetch)
  const filters = reactive({ ...DEFAULT_LINKEDIN_FILTERS, work_format: 'HYBRID' })
  const panel = mount(LinkedInFiltersPanel, { props: { modelValue: filters }, attachTo: document.body })

  await press(panel, 'Скопировать из настроек HH')
  await flushPromises()
  expect(panel.text()).toContain('Сначала войдите')
  await press(panel, 'Скопировать из настроек HH')
  await flushPromises()
  expect(panel.text()).toContain('да — формат работы станет «Удалённо»')
  expect(filters.work_format).toBe('HYBRID')
  await press(panel, 'Применить')
  expect([filters.work_format, panel.emitted('mirrorQuery')]).toEqual(['REMOTE', [['analyst']]])
  expect(panel.text()).toContain('Скопировано.')
})

it('keeps a yearly salary whole and above nothing', async () => {
  const filters = reactive({ ...DEFAULT_LINKEDIN_FILTERS })
  const panel = mount(LinkedInFiltersPanel, { props: { modelValue: filters }, attachTo: document.body })
  const kept = []
  for (const typed of ['1500.6', '0', '-5', '']) {
    await fieldOf(panel, 'Минимум в год').setValue(typed)
    kept.push(filters.salary_min)
  }
  expect(kept).toEqual([1501, null, null, null])
})
