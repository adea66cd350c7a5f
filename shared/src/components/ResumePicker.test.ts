/*
 * Checks the resume picker in two modes: with items handed in by the parent, and without them,
 * when it loads the list itself from the faked service. It separates what is merely marked, what
 * the picker corrects through update:modelValue, and what the user chose, which also fires change.
 * Focus is checked as well, which is why the picker is attached to the document.
 */
import { flushPromises, mount, RouterLinkStub } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { fakeService, json } from '../../../test/ui/fakeService'
import ResumePicker from './ResumePicker.vue'

// Stands in for the router's link, so that the picker can be mounted with no router installed.
vi.mock('vue-router', () => ({ RouterLink: RouterLinkStub }))

const resume = (id: string) => ({ url: `https://hh.ru/resume/${id}`, title: `Резюме ${id}` })
const three = ['a', 'b', 'c'].map(resume)

const open = (props: InstanceType<typeof ResumePicker>['$props']) =>
  mount(ResumePicker, { props, attachTo: document.body })
type Picker = ReturnType<typeof open>
const pressed = (picker: Picker) => picker.findAll('[aria-pressed="true"]').map((row) => row.text())

// A choice is matched by its resume and not by the whole address: the third row has another host
// and a query, yet still marks b. Marking alone reports nothing to the parent.
it.each<[string, { modelValue?: string; requireExplicitChoice?: boolean }, string[]]>([
  ['the first by default', {}, ['Резюме aпо умолчанию']],
  ['none before an explicit choice', { requireExplicitChoice: true }, []],
  ['one that is written differently', { modelValue: 'https://spb.hh.ru/resume/b?from=x' }, ['Резюме b']],
  ['none for a resume that is gone', { modelValue: resume('x').url }, []],
])('marks %s', (_, props, marked) => {
  const picker = open({ items: three, ...props })
  expect(pressed(picker)).toEqual(marked)
  expect(picker.find('[role="alert"]').exists()).toBe(props.modelValue === resume('x').url)
  expect(picker.emitted('update:modelValue')).toBeUndefined()
})

// Here the picker speaks up unasked. With three resumes a vanished choice becomes null, with a
// single one it becomes that resume; change stays silent because nobody pressed anything.
it.each([
  ['chooses the only resume', { items: three.slice(0, 1) }, three[0]?.url],
  ['drops a choice that is gone', { items: three, modelValue: resume('x').url, dropStale: true }, null],
  [
    'or moves it to the only resume',
    { items: three.slice(0, 1), modelValue: resume('x').url, dropStale: true },
    three[0]?.url,
  ],
])('%s by itself', (_, props, chosen) => {
  const picker = open(props)
  expect(picker.emitted('update:modelValue')).toEqual([[chosen]])
  expect(picker.emitted('change')).toBeUndefined()
})

it('folds to one line round a choice, and keeps the keyboard on the way', async () => {
  const picker = open({ items: three, modelValue: three[1]?.url, collapsible: true })
  expect(picker.findAll('button').map((button) => button.text())).toEqual(['Изменить'])
  await picker.get('button').trigger('click')
  expect(document.activeElement?.textContent).toContain('Резюме b')
  // Pressing the row that is already chosen folds the list without a change. The next press then
  // finds the folded button again, and index 2 picks c.
  await picker.findAll('button')[1]!.trigger('click')
  expect(picker.emitted()).not.toHaveProperty('change')
  await picker.get('button').trigger('click')
  await picker.findAll('button')[2]!.trigger('click')
  expect(picker.emitted('change')).toEqual([[three[2]?.url]])
  expect(document.activeElement?.textContent).toBe('Изменить')
})

// The last column is a part of the reported block reason, or null. Only an answer that is ok and
// has no items gives a reason; a failed one reports null, even if it brought items as in the third
// row.
it.each([
  [{ ok: true, items: [], reason: 'empty', error: 'Пусто' }, 'Создать резюме', 'нет резюме'],
  [{ ok: true, items: [], reason: 'blocked' }, 'Открыть резюме', 'заблокировано'],
  [{ ok: false, items: three }, 'Создать резюме', null],
  [{ ok: false, items: [], reason: 'session_expired', error: 'Сессия истекла' }, 'Аккаунты HH', null],
  [json({ detail: 'down' }, 500), 'Создать резюме', null],
])('says why there is nothing to choose from, and loads again: %j', async (answer, link, block) => {
  fakeService(() => answer)
  const picker = open({})
  await flushPromises()
  expect(picker.get('a').text()).toContain(link)
  expect(picker.emitted('apply-block-reason')).toEqual([[block && expect.stringContaining(block)]])

  fakeService(() => ({ ok: true, items: three }))
  // The focused button gives way to the loaded list, so the focus has to move on to the first
  // resume instead of being lost.
  picker.get('button').element.focus()
  await picker.get('button').trigger('click')
  await flushPromises()
  expect(pressed(picker)).toHaveLength(1)
  expect(document.activeElement?.textContent).toContain(three[0]?.title)
  expect(picker.emitted('apply-block-reason')?.at(-1)).toEqual([null])
  // Both loads, the failed and the repeated one, must switch loading on and off again.
  expect(picker.emitted('update:loading')).toEqual([[true], [false], [true], [false]])
})
