/*
 * Checks the launch filters as forms over one record. Two mounted groups edit the same reactive
 * object, and the whole record is compared afterwards, so a stray change to another field would
 * show. A table of cases then pins which setting targets each group offers, and in which order.
 */
import { mount, type VueWrapper } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { reactive } from 'vue'
import { freshFilters } from '@shared/lib/accountFilters'
import LaunchFilters from './LaunchFilters.vue'

const EVERYTHING = {
  showMatchScore: true,
  showLocation: true,
  showSearchMode: true,
  showDescriptionKeywords: true,
  showNoRepeatEmployer: true,
  showAiRelevance: true,
}

/**
 * Presses one after the other, since each has to see the record as the former one left it.
 */
async function press(form: VueWrapper, ...names: string[]) {
  for (const name of names)
    await form
      .findAll('button')
      .find((button) => button.text() === name)!
      .trigger('click')
}

/** The check box or field with this label. */
function control(form: VueWrapper, label: string) {
  const words = form.findAll('[id$="-label"]').find((element) => element.text() === label)!
  const id = words.attributes('id')!
  // A label belongs to its control in one of two ways: the control refers to it by
  // `aria-labelledby`, or its own id is the label's without the suffix, as "x" for "x-label".
  return form.get<HTMLInputElement>(`[aria-labelledby="${id}"], [id="${id.replace('-label', '')}"]`)
}

it('edits the record that two forms share, and only what it is asked to', async () => {
  const record = reactive({ ...freshFilters(), strict_fallback: true, schedule_types: 'old' })
  // An array with a stray space, which the field's type doesn't allow. The first press below turns
  // it into the plain text "REMOTE,HYBRID,ON_SITE".
  record.work_format = [' REMOTE ', 'HYBRID'] as never
  const reach = mount(LaunchFilters, { props: { modelValue: record, group: 'reach', ...EVERYTHING } })
  const quality = mount(LaunchFilters, { props: { modelValue: record, group: 'quality', ...EVERYTHING } })

  await press(reach, 'На месте работодателя', 'Готовы оформить по ГПХ', 'Только трудовой договор', 'Обычный')
  expect(reach.text()).not.toContain('Расширить до «Обычного»')
  await reach.get('[aria-label="Зарплата от"]').setValue('180000')
  // The expected record has no upper limit beyond what `freshFilters` gives, so -1 must not be
  // taken over.
  await reach.get('[aria-label="Зарплата до"]').setValue('-1')
  await control(quality, 'Слова в описании').setValue('финтех')
  await control(quality, 'Минимальный % соответствия резюме').setValue(true)
  expect(quality.get('[aria-label="Минимальный процент соответствия"]').attributes('type')).toBe('range')
  // Ticking the match score alone sets it to 70, and of the two contract buttons the one pressed
  // last counts, which gives false.
  expect(record).toEqual({
    ...freshFilters(),
    strict_fallback: true,
    schedule_types: 'old',
    work_format: 'REMOTE,HYBRID,ON_SITE',
    accept_temporary: false,
    search_mode: 'normal',
    salary_min: 180_000,
    description_keywords: 'финтех',
    min_match_score: 70,
  })

  // Pressing the chosen contract option again clears it to null. Back in the exact mode, the offer
  // to widen the search reappears, still ticked, because `strict_fallback` was left alone while it
  // was hidden.
  await press(reach, 'Только трудовой договор', 'Точный')
  await control(quality, 'Минимальный % соответствия резюме').setValue(false)
  expect([record.accept_temporary, record.min_match_score]).toEqual([null, null])
  expect(control(reach, 'Расширить до «Обычного», если точных вакансий не хватило').element.checked).toBe(
    true,
  )
})

const REACH = 'salary experience work_format employment_contract industries not_from_agency work_schedule'
it.each([
  ['reach', {}, REACH],
  ['reach', EVERYTHING, `${REACH} area search_mode`],
  ['quality', {}, 'exclude exclude_in_description blacklist'],
  [
    'all',
    EVERYTHING,
    `match_score ${REACH} area search_mode exclude exclude_in_description description blacklist no_repeat_employer`,
  ],
] as const)('can be led to what the group "%s" asks', (group, shown, targets) => {
  const form = mount(LaunchFilters, {
    props: { modelValue: freshFilters(), group, ...shown },
    slots: { blacklist: '<input>' },
  })
  const root = form.element as HTMLElement
  const marked = [...root.querySelectorAll<HTMLElement>('[data-setting-target]')]
  // `querySelectorAll` returns elements in document order, so this checks the order of the
  // settings as well as their presence.
  expect(marked.map(({ dataset }) => dataset.settingTarget).join(' ')).toBe(targets)
})
