import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import DescriptionKeywordsHelp from './DescriptionKeywordsHelp.vue'
import QueryLanguageHelp from './QueryLanguageHelp.vue'

const actions = () => [...document.querySelectorAll<HTMLElement>('[role="dialog"] li button')]
const labels = () => actions().map((button) => button.textContent)

/** Opens the help beside a field that takes what is chosen. */
async function open(help: typeof QueryLanguageHelp, currentValue: string) {
  const field = mount(help, { props: { currentValue }, attachTo: document.body })
  const mark = field.get('button')
  mark.element.focus()
  await mark.trigger('click')
  const choose = async (index: number) => {
    actions()[index]!.click()
    const value = field.emitted<[string]>('select')!.at(-1)![0]
    await field.setProps({ currentValue: value })
    return value
  }
  return { mark, choose }
}

it.each([
  ['  ', 'Вставить', 'Вставить'],
  [' "Senior Python developer" ', 'Вставить', 'Заменить'],
  ['Аналитик', 'Заменить', 'Заменить'],
])('an example replaces the query "%s" and closes the help', async (query, own, others) => {
  const { mark, choose } = await open(QueryLanguageHelp, query)
  expect(labels()).toEqual([others, own, others, others, others])
  expect(await choose(1)).toBe('"Senior Python developer"')
  expect(actions()).toEqual([])
  expect(document.activeElement).toBe(mark.element)
})

it('adds the words that the field lacks, one preset after another', async () => {
  const { choose } = await open(DescriptionKeywordsHelp, 'django ,, СТАРТАП,startup')
  expect(labels()).toEqual(['Добавить', 'Добавить', 'Добавить', 'Добавлено'])
  expect(await choose(3)).toBe('django, СТАРТАП, startup')
  expect(await choose(1)).toBe('django, СТАРТАП, startup, Python, FastAPI')
  expect(labels()).toEqual(['Добавить', 'Добавлено', 'Добавить', 'Добавлено'])
})
