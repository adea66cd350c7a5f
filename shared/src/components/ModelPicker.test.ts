/*
 * Checks the model picker against a faked service that answers the catalogue and the settings. A
 * test first sets the answers with serve, then mounts through open, which waits until the reads
 * have settled, and finally looks at the pressed chips and the emitted events. The value passed in
 * is not fed back after an event, so a corrected choice shows in the events and not in the chips.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, it } from 'vitest'
import { resetServerQueries } from '@shared/lib/serverQuery'
import { notifyServerStateEvent } from '@shared/lib/serverStateBus'
import { fakeService, json } from '../../../test/ui/fakeService'
import ModelPicker from './ModelPicker.vue'

const base = { id: 'gpt-mini', label: 'GPT-mini', description: 'Быстрая', free: true }
const lite = { id: 'lite', label: 'Лайт', free: true }
const sonnet = { id: 'claude-sonnet', label: 'Claude Sonnet', requires_ultra: true }
const terra = { id: 'gpt-terra', label: 'GPT-5 Terra', requires_ultra: true, temporarily_unavailable: true }
const catalog = { models: [terra, base, sonnet, lite], default_model: 'lite' }

// The query state lives outside the component, so it is reset before each test, and again wherever
// one test serves a second catalogue for a fresh mount.
beforeEach(resetServerQueries)

/**
 * Paths ending in /models get the catalogue; every other path gets the settings, where a test may
 * add or override keys next to the empty filters.
 */
const serve = (models: object, settings: object = {}) =>
  fakeService(({ path }) => (path.endsWith('/models') ? models : { filters: {}, ...settings }))

async function open(props: InstanceType<typeof ModelPicker>['$props'] = {}) {
  const picker = mount(ModelPicker, {
    props,
    global: { stubs: { RouterLink: { template: '<a><slot /></a>' } } },
  })
  await flushPromises()
  return picker
}
type Picker = Awaited<ReturnType<typeof open>>
const names = (picker: Picker) => picker.findAll('.chips button').map((chip) => chip.text())
const pressed = (picker: Picker) => picker.findAll('[aria-pressed="true"]').map((chip) => chip.text())

it('groups the models by kind, with a title only where there are several', async () => {
  serve(catalog)
  const picker = await open({ modelValue: 'gpt-mini' })
  expect(picker.findAll('[role="group"] .group').map((group) => group.text())).toEqual([
    'БазовыеGPT-miniЛайт',
    'ClaudeSonnet',
    'GPT5 Terraвременно недоступна',
  ])
  expect(picker.text()).toContain('Быстрая')

  resetServerQueries()
  serve({ models: [base] })
  expect((await open({ modelValue: 'gpt-mini' })).get('.groups').text()).toBe('GPT-mini')
})

// The last two columns are the text of the pressed chip and the id reported as a correction. For
// example, 'gone' is not in the catalogue, so nothing is pressed and both events carry gpt-terra,
// the first catalogue entry. An empty value only marks a chip and reports nothing.
it.each([
  ['keeps a failing model', 'gpt-terra', {}, '5 Terraвременно недоступна', undefined],
  ['replaces a retired model', 'gone', {}, '', 'gpt-terra'],
  ['marks the default without reporting it', '', {}, 'Лайт', undefined],
  [
    'marks the general choice instead of the default',
    '',
    { llm_model: 'claude-sonnet' },
    'Sonnet',
    undefined,
  ],
])('%s', async (_, modelValue, settings, mark, correction) => {
  serve(catalog, settings)
  const picker = await open({ modelValue })
  expect(pressed(picker).join()).toBe(mark)
  // Without a correction this expects undefined, which is what emitted gives for an event that
  // never fired.
  expect(picker.emitted('update:modelValue')).toEqual(correction && [[correction]])
  expect(picker.emitted('resolved')).toEqual(correction && [[correction]])

  // Chips follow the groups and not the catalogue: the basic group comes first with GPT-mini and
  // Лайт, so index 1 is lite although it is served last.
  await picker.findAll('button')[1]!.trigger('click')
  expect(picker.emitted('update:modelValue')?.at(-1)).toEqual(['lite'])
})

it('leaves the choice of the next account alone', async () => {
  serve(catalog)
  // Not awaited on purpose: the mount happens at once, and the session switch must arrive while
  // the reads are still under way.
  const opening = open({ modelValue: 'gone' })
  notifyServerStateEvent('hh-session-switched')
  expect((await opening).emitted()).not.toHaveProperty('update:modelValue')
})

it.each([
  ['letters', 'claude-sonnet', 'gpt-terra'],
  ['roast', 'gpt-terra', 'claude-sonnet'],
] as const)(
  'names the model that writes in place of a failing one: %s',
  async (budgetFeature, failing, fine) => {
    // Each record names a different failing model, and the row's fine model is the one that fails
    // in the other record. A picker that looked at the wrong record would therefore show the
    // notice for the wrong value.
    const record = (selected: string) => ({ reason: 'unavailable', selected, effective: 'lite' })
    const effective = { apply_model: record('claude-sonnet'), llm_model: record('gpt-terra') }
    serve({ ...catalog, effective })
    const picker = await open({ modelValue: failing, budgetFeature })
    expect(picker.text()).toContain('сейчас пишет Лайт.')
    await picker.setProps({ modelValue: fine })
    expect(picker.text()).not.toContain('сейчас пишет')
  },
)

// An asterisk covers any use, while a named feature must match the picker's own. In the last row
// feature is cover_letter and outweighs the matching budgetFeature, so the models stay.
it.each([
  [['*'], {}, true],
  [['roast'], {}, false],
  [['roast'], { budgetFeature: 'roast' }, true],
  [['roast'], { budgetFeature: 'roast', feature: 'cover_letter' }, false],
] as const)(
  'an own provider for %j takes the place of the models: %j',
  async (features, props, takesOver) => {
    serve({ ...catalog, user_provider: { model: 'qwen', features } })
    const picker = await open({ modelValue: 'gone', ...props })
    expect(picker.text().includes('Своя модель: qwen')).toBe(takesOver)
    expect(picker.find('[aria-pressed]').exists()).toBe(!takesOver)
    // While the own provider takes over, even a value missing from the catalogue is left as it is.
    expect(picker.emitted('update:modelValue')).toEqual(takesOver ? undefined : [['gpt-terra']])
  },
)

// In these cases the answer does not prove that 'gone' was retired, so the stored choice must
// survive. The last column tells whether a status notice appears: an empty catalogue falls back to
// DeepSeek silently, a failed read does so with a notice.
it.each([
  ['a failed read', json({ detail: 'down' }, 500), ['DeepSeek'], true],
  ['an empty catalogue', { models: [] }, ['DeepSeek'], false],
  ['an unknown provider', { models: [base], user_provider_unavailable: true }, ['GPT-mini'], true],
])('corrects nothing after %s', async (_, answer, shown, warns) => {
  serve(answer)
  const picker = await open({ modelValue: 'gone' })
  expect(names(picker)).toEqual(shown)
  expect(picker.find('[role="status"]').exists()).toBe(warns)
  expect(picker.emitted('update:modelValue')).toBeUndefined()
})

it('offers the models once a repeated read has worked', async () => {
  serve(json({ detail: 'down' }, 500))
  const picker = await open({ modelValue: 'lite' })
  // The working answer has to be in place before the press, because the press starts the new read.
  serve(catalog)
  await picker.get('[role="status"] button').trigger('click')
  await flushPromises()
  expect(pressed(picker)).toEqual(['Лайт'])
  expect(picker.find('[role="status"]').exists()).toBe(false)
})
