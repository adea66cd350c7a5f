/*
 * Mounts the draft editor with a small in-memory draft and checks how typing, removing and adding
 * entries change the model and the page. `open` plays the parent: each draft that the editor emits
 * goes back in as its `modelValue`, so a test can compare the model with what the input shows.
 * Fields and buttons are looked up by their visible Russian text, so a changed caption breaks the
 * lookup. Several tests depend on the difference between the two sides, since an input may hold
 * text that the model has not accepted.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import type { ResumeBuilderDraft } from '@shared/api'
import ConfirmModal from '@shared/components/ConfirmModal.vue'
import ResumeDraftEditor from './ResumeDraftEditor.vue'

/**
 * Taken from the clock because the latest year that the editor accepts moves with it: next year
 * passes below, the year after does not.
 */
const thisYear = new Date().getFullYear()
/**
 * Every test starts from this same object, which works only while the editor emits changed copies
 * and leaves the original alone. The job has an empty description and no end, and only the first
 * school has a level; the tests below rely on each of these.
 */
const draft: ResumeBuilderDraft = {
  title: 'Бухгалтер',
  salary: null,
  skills: ['1С', 'Excel'],
  about: '',
  experience: [
    { company: 'Линия', position: 'Бухгалтер', start: { month: 3, year: 2019 }, end: null, description: '' },
  ],
  no_experience: false,
  education: [
    { institution: 'МГУ', faculty: null, year: null, level: 'higher', level_confirmed: true },
    { institution: 'Курсы', faculty: null, year: null, level: null, level_confirmed: false },
  ],
}

function open(fieldErrors: Record<string, string> = {}) {
  // Attached to the document because elements outside it can't take the focus, and two tests read
  // `document.activeElement`.
  const editor = mount(ResumeDraftEditor, {
    attachTo: document.body,
    props: {
      modelValue: draft,
      errors: [],
      fieldErrors,
      suggesting: null,
      restorable: null,
      'onUpdate:modelValue': (changed: ResumeBuilderDraft) => editor.setProps({ modelValue: changed }),
    },
  })
  const field = (name: string) => {
    // Takes the first label with exactly this text, so with several jobs or schools it is the
    // field of the first one. If no label matches, `get` throws and the test fails here.
    const label = editor.findAll('label').find((each) => each.text() === name)
    return editor.get<HTMLInputElement>(`[id="${label?.attributes('for')}"]`)
  }
  const press = (name: string) =>
    editor
      .findAll('button')
      .find((button) => button.text() === name)!
      .trigger('click')
  // `now` is a function because each edit replaces the prop; a value read once would go stale.
  return { editor, field, press, now: () => editor.props('modelValue') }
}

it('takes only whole dates, and puts the old one back', async () => {
  const { field, now } = open()
  const year = field('Начало: год')
  // The steps of typing a year, then one that is too late. None may reach the model, which stays
  // at 2019, yet the input has to keep them or nobody could type a year to its end.
  for (const typed of ['2', '20', '202', String(thisYear + 2)]) {
    await year.setValue(typed)
    expect([now().experience[0]?.start.year, year.element.value]).toEqual([2019, typed])
  }
  await year.trigger('blur')
  expect(year.element.value).toBe('2019')
  await year.setValue(String(thisYear + 1))
  // There is no month 13, so the model keeps 3 beside the year that was just accepted.
  await field('Начало: месяц').setValue('13')
  expect(now().experience[0]?.start).toEqual({ month: 3, year: thisYear + 1 })
})

it('keeps skills as they were typed, and only digits of a salary', async () => {
  const { editor, field, now } = open()
  const [skills, salary] = [field('Навыки через запятую'), field('Желаемая зарплата, ₽ (необязательно)')]
  // Splitting at the commas gives five pieces, two of them blank, so three skills remain. The
  // input keeps its double space and last comma, otherwise the text would change under the user's
  // hands.
  await skills.setValue('1С,  Excel, , SQL,')
  expect([now().skills, skills.element.value]).toEqual([['1С', 'Excel', 'SQL'], '1С,  Excel, , SQL,'])
  // Skills that come from outside, and not from this input, do replace the typed text.
  await editor.setProps({ modelValue: { ...now(), skills: ['Python'] } })
  expect(skills.element.value).toBe('Python')

  await salary.setValue('120 000 ₽')
  expect([now().salary, salary.element.value]).toEqual([{ amount: 120_000, currency: 'RUR' }, '120000'])
  // The amount is still 120000, so the model has nothing new to pass down, but the letter must
  // vanish from the input all the same.
  await salary.setValue('120000р')
  expect(salary.element.value).toBe('120000')
  // Zero counts as no salary: the model gets null and the input is emptied.
  await salary.setValue('0')
  expect([now().salary, salary.element.value]).toEqual([null, ''])
})

it('without jobs there is no experience; a changed school has to be checked again', async () => {
  const { editor, field, press, now } = open()
  // The job has no description, so it goes at once, without the question that the test after this
  // one expects.
  await press('Удалить место работы')
  expect(now()).toMatchObject({ experience: [], no_experience: true })
  await press('Добавить место работы')
  expect(now()).toMatchObject({ experience: [{ end: null }], no_experience: false })
  expect(document.activeElement).toBe(field('Компания').element)

  await field('Учебное заведение').setValue('МГТУ')
  expect(now().education[0]).toMatchObject({ institution: 'МГТУ', level_confirmed: false })
  // Without the first checkbox, one is left for each school. The second is disabled because that
  // school has no level to confirm yet.
  const checked = editor.findAll<HTMLInputElement>('input[type="checkbox"]').slice(1)
  expect(checked.map(({ element }) => element.disabled)).toEqual([false, true])
})

it('asks before a described job is lost', async () => {
  const { editor, field, press, now } = open()
  // The description is what makes the editor ask: after the click the job is still there, and it
  // goes only with the dialog's `confirm`.
  await field('Обязанности и результаты').setValue('Закрывала квартал')
  await press('Удалить место работы')
  expect(now().experience).toHaveLength(1)
  editor.getComponent(ConfirmModal).vm.$emit('confirm')
  await flushPromises()
  expect(now().experience).toEqual([])
})

it('a removed entry takes its delete button along, and the focus goes to the text of the next one', async () => {
  const { editor } = open()
  const buttons = () => editor.findAll('button').filter((button) => button.text() === 'Удалить образование')
  const [first, second] = buttons()
  await first?.trigger('click')
  // Compares the DOM elements themselves. If the entries were keyed by index, the first button
  // would stay and the second would disappear, and this would fail.
  expect(buttons().map((button) => button.element)).toEqual([second?.element])
  expect((document.activeElement as HTMLInputElement).value).toBe('Курсы')
})

// An error of the whole date marks both month and year, while one that names the year marks the
// year alone.
it.each([
  [{ 'experience.0.start': 'Рано' }, ['Начало: месяц', 'Начало: год']],
  [{ 'experience.0.start.year': 'Рано' }, ['Начало: год']],
  [{ title: 'Пусто' }, ['Должность']],
])('marks the fields of %o', (errors, marked) => {
  const { editor } = open(errors)
  const ids = editor.findAll('[aria-invalid="true"]').map((each) => each.attributes('id'))
  expect(ids.map((id) => editor.get(`label[for="${id}"]`).text())).toEqual(marked)
  expect(editor.text()).toContain(Object.values(errors)[0])
})
