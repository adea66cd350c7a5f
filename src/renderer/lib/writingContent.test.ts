/*
 * Checks the limits that content must keep to be saved, and the key by which two documents are
 * compared. Each case lays its changes over empty content, and the expected text also shows which
 * check comes first.
 */
import { expect, it } from 'vitest'
import { emptyWritingContent, writingContentKey, writingInputError } from './writingContent'

const source = (text: string) => ({ id: text, kind: 'manual', label: 'Факты автора', text })
const sources = (count: number, length: number) =>
  Array.from({ length: count }, () => source('ф'.repeat(length)))
const TOO_MANY = 'Источники: не более 20 и 20 000 символов суммарно. Сократите их перед сохранением.'

it.each([
  [{ topic: 'т'.repeat(300), sources: sources(20, 1000) }, ''],
  [{ topic: 'т'.repeat(301) }, 'Превышен лимит поля: 300 символов.'],
  [{ title: 'т'.repeat(301), body_markdown: 'т'.repeat(20_001) }, 'Превышен лимит поля: 300 символов.'],
  [{ body_markdown: '🙂'.repeat(10_001) }, 'Превышен лимит поля: 20\u00A0000 символов.'],
  [{ sources: [...sources(20, 1000), source(' ')] }, TOO_MANY],
  [{ sources: sources(1, 20_001) }, TOO_MANY],
  [{ sources: [source(' \n')] }, 'Источник не может быть пустым. Заполните его или удалите.'],
])('checks the limits of content %#', (changes, problem) => {
  // Limits are inclusive: 20 sources of 1000 characters make exactly 20 000 and pass. An emoji
  // takes two UTF-16 units, so 10 001 of them count as 20 002. With 21 sources the number is
  // reported before the blank one among them.
  expect(writingInputError({ ...emptyWritingContent(), ...changes })).toBe(problem)
})

it('compares the content alone, in whatever order its fields came', () => {
  const content = emptyWritingContent()
  // The revision is not a field of the content, so neither it nor the reversed order may change
  // the key.
  const stored = Object.fromEntries(Object.entries({ revision: 4, ...content }).reverse())
  expect(writingContentKey(stored as unknown as typeof content)).toBe(writingContentKey(content))
})
