/*
 * Mounts the components for writing one at a time and checks what they show and emit. Props stay
 * as they are until a test sets them, so an emitted change doesn't show up in the component by
 * itself. The test of the messages works differently: it shares reactive objects with the
 * component, which reads them and also changes them. Where the focus or a dialog matters, the
 * component is attached to the document.
 */
import { mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { reactive } from 'vue'
import type { PublicationAttempt, WritingDraft } from '@/lib/SidecarClient'
import { emptyWritingContent } from '@/lib/writingContent'
import WritingActions from './WritingActions.vue'
import WritingBrief from './WritingBrief.vue'
import WritingEditor from './WritingEditor.vue'
import WritingHistory from './WritingHistory.vue'
import WritingMessages from './WritingMessages.vue'
import WritingPublication from './WritingPublication.vue'

/**
 * The cast hides that fields outside the content, such as `id` and `revision`, are missing unless
 * a test passes them.
 */
const draftOf = (content: Partial<WritingDraft>) => ({ ...emptyWritingContent(), ...content }) as WritingDraft
const sourceOf = (text: string, id = text) => ({ id, kind: 'manual', label: 'Facts', text })
/**
 * Finds a button by its trimmed text or its `aria-label`. If there is none, the result is
 * undefined despite the `!`, and the test fails where it uses the button.
 */
const buttonOf = (parent: unknown, name: string) =>
  [...(parent as Element).querySelectorAll('button')].find(
    (button) => button.textContent.trim() === name || button.getAttribute('aria-label') === name,
  )!

// The facts count together: 19,990 + 10 = 20,000 characters are accepted, but 19,990 + 11 = 20,001
// are not. The first case also has a space and a line break around the ten letters, which are
// trimmed and must not count. The last case has little text but already 20 facts.
it.each([
  ['fits exactly', [sourceOf('x'.repeat(19_990))], ` ${'y'.repeat(10)}\n`, true],
  ['is too long', [sourceOf('x'.repeat(19_990))], 'y'.repeat(11), false],
  ['is blank', [], ' \n', false],
  ['is the 21st', Array.from({ length: 20 }, (_, id) => sourceOf('x', String(id))), 'y', false],
])('a fact that %s can be added: %#', async (_, sources, fact, canAdd) => {
  const brief = mount(WritingBrief, {
    props: { content: draftOf({ sources }), includeResume: false, importing: false, fact },
  })
  const add = buttonOf(brief.element, 'Добавить факт')
  expect(add.disabled).toBe(!canAdd)
  // A click on a disabled button does nothing, so in the refused cases no `update` is emitted and
  // `change` is undefined.
  add.click()
  await brief.vm.$nextTick()
  const [change] = brief.emitted<[Partial<WritingDraft>]>('update')?.[0] ?? []
  expect(change?.sources?.at(-1)?.text).toBe(canAdd ? fact.trim() : undefined)
})

it('removes and changes only the chosen one of two equal facts', async () => {
  // The texts are equal and only the ids differ, so a component that looked for a fact by its text
  // would change the wrong one.
  const sources = [sourceOf('same', 'a'), sourceOf('same', 'b')]
  const brief = mount(WritingBrief, {
    props: { content: draftOf({ sources }), includeResume: false, importing: false },
  })
  await brief.findAll('button[aria-label="Удалить источник"]')[1]!.trigger('click')
  const fields = brief.findAll('textarea').filter(({ element }) => element.value === 'same')
  await fields[1]!.setValue('other')
  // The second event still contains both facts, because the removal was only emitted and never
  // passed back as a prop.
  expect(brief.emitted('update')).toEqual([
    [{ sources: [sources[0]] }],
    [{ sources: [sources[0], { ...sources[1], text: 'other' }] }],
  ])
})

it('counts words and characters, and keeps the title on one line', async () => {
  // The characters are counted as UTF-16 units: the emoji takes two, which makes 12 with all the
  // blanks and the line break. The no-break space separates words, so there are three: `a`, `b`
  // and `c😀`.
  const editor = mount(WritingEditor, {
    props: { content: draftOf({ body_markdown: '  a  b\n\u00A0c😀 ' }) },
  })
  expect(editor.text()).toContain('3 слова · 12/20\u00A0000 символов')
  await editor.get('[aria-label="Заголовок"]').setValue('One\r\ntwo')
  expect(editor.emitted('update')).toEqual([[{ title: 'One two' }]])
})

it('pages through the history and marks the version whose text is shown', async () => {
  const versions = [8, 7].map((version) => ({ version, reason: 'new_reason', created_at: '2026-07-14' }))
  // With 50 versions per page, offset 100 of 120 is the last page. It shows 101–120, and there is
  // no next one.
  const history = mount(WritingHistory, {
    props: { versions, total: 120, offset: 100, historical: null, busy: true },
  })
  expect(history.text()).toContain('101–120 из 120')
  expect(history.text()).toContain('new_reason')
  expect(buttonOf(history.element, 'Далее').disabled).toBe(true)
  expect(buttonOf(history.element, 'Восстановить').disabled).toBe(true)
  buttonOf(history.element, 'Назад').click()
  await history.findAll('button[aria-label="Посмотреть"]')[1]!.trigger('click')
  // Going back asks for offset 100 - 50 = 50. Looking at a version keeps the offset and adds the
  // version's number. Both work although `busy` is set.
  expect(history.emitted('load')).toEqual([[50], [100, 7]])
  // The click alone marks nothing. The mark appears once the text has arrived as `historical`.
  expect(history.find('.is-shown').exists()).toBe(false)
  await history.setProps({ historical: { title: 'Old', body_markdown: '' } })
  expect(history.get('.is-shown').text()).toContain('Версия 7')
})

it('shows the exact text before it is published, and says when no browser opens', async () => {
  const openExternal = vi.fn(() => Promise.reject(new Error('refused')))
  vi.stubGlobal('desktop', { openExternal })
  const attempt: PublicationAttempt = {
    owner_id: 1,
    draft_id: 'a',
    request_id: 'r',
    revision: 3,
    phase: 'prepared',
    updated_at: '',
    author: 'Anna',
    profile_url: 'https://profile.test/',
    snapshot: { format: 'post', title: '', text: 'ten  lines\n😀', body: '' },
  }
  const props = { attempt, visible: true, working: false, error: '', disabled: true }
  const publication = mount(WritingPublication, { props, attachTo: document.body })
  const dialog = document.querySelector('[role=dialog]')!
  expect(dialog.textContent).toContain('ten  lines\n😀')
  // Here the emoji counts as one character, unlike in the editor: 10 for `ten  lines` with both
  // spaces, 1 for the line break and 1 for the emoji make 12.
  expect(dialog.textContent).toContain('Пост · редакция 3 · 12 символов')
  expect(buttonOf(dialog, 'Опубликовать').disabled).toBe(true)
  await publication.setProps({ disabled: false })
  buttonOf(dialog, 'Опубликовать').click()
  expect(publication.emitted('submit')).toHaveLength(1)

  buttonOf(dialog, 'Проверить профиль').click()
  // The message appears only after the rejected promise has been handled, so the test has to wait
  // for it.
  await vi.waitFor(() =>
    expect(dialog.querySelector('[role=alert]')?.textContent).toContain('Откройте LinkedIn'),
  )
  expect(openExternal).toHaveBeenCalledWith('https://profile.test/')
})

it('tells that a publication goes on behind its closed dialog, and then how it ended', async () => {
  const studio = reactive({ publishing: true })
  const publication = reactive({ visible: false, attempt: { phase: 'preparing' } })
  const desk = { studio, publication } as never
  const messages = mount(WritingMessages, { props: { desk, beside: null, isReading: true } })
  expect(messages.text()).toContain('готовим текст')
  publication.attempt = { phase: 'submitting' }
  await messages.vm.$nextTick()
  expect(messages.text()).toContain('Попытка ещё выполняется')
  Object.assign(publication, { attempt: { phase: 'unknown' } })
  // Both changes are made before the next tick, so the component reacts to the final state: an
  // ended publication with an unknown result. It then opens the dialog itself.
  studio.publishing = false
  await messages.vm.$nextTick()
  expect(publication.visible).toBe(true)
})

it('keeps the focus among the buttons for the AI while it works', async () => {
  const content = draftOf({ body_markdown: 'Текст' })
  const actions = mount(WritingActions, {
    props: { content, step: 'text', generating: false, busy: false, invalid: false },
    attachTo: document.body,
  })
  buttonOf(actions.element, 'Сократить').focus()
  await actions.setProps({ generating: true })
  // The focus has to move to the component's root element and not get lost to the page's body.
  // This needs `attachTo`, since an element outside the document can't have the focus.
  await vi.waitFor(() => expect(document.activeElement).toBe(actions.element))
})
