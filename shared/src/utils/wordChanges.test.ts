/*
 * Checks `wordChanges` through a compact notation: `marked` turns the parts into one string, so a
 * table row shows kinds, order and white space at once. Long texts are checked on both sides of
 * the size limit.
 */
import { expect, it } from 'vitest'
import { wordChanges } from './wordChanges'

const MARKS = { equal: '', removed: '-', added: '+' }
/** "[-old][+new]" between what stays. */
const marked = (before: string, after: string) =>
  wordChanges(before, after)
    .parts.map(({ kind, text }) => (kind === 'equal' ? text : `[${MARKS[kind]}${text}]`))
    .join('')

// Between "a b" and "b a" any one token could stay. A tie goes to the removal, so "b" is what
// stays.
it.each([
  ['A B C', 'A X C', 'A [-B][+X] C'],
  ['a b', 'b a', '[-a ]b[+ a]'],
  ['', 'новый текст', '[+новый текст]'],
  ['старый', '', '[-старый]'],
  ['', '', ''],
  ['Опыт: 3 года.', 'Опыт: 3 года,', 'Опыт: 3 года[-.][+,]'],
  ['один пробел', 'один  пробел', 'один[- ][+  ]пробел'],
  ['SQL_2019 и ёлка', 'SQL_2022 и ёлка', '[-SQL_2019][+SQL_2022] и ёлка'],
  ['бизнес-анализ', 'бизнес-план', 'бизнес-[-анализ][+план]'],
])('compares %j with %j', (before, after, text) => {
  expect(marked(before, after)).toBe(text)
})

it('takes long texts together between their common ends', () => {
  // 999 tokens each fill the table to the last cell; one more is too many.
  const text = (tokens: number) => Array.from({ length: tokens }, (_, i) => (i % 2 ? ' ' : `w${i}`)).join('')
  // Each swap puts one token in place of one, so the count stays 999 or 1000.
  const changed = (words: string) => words.replace('w10 ', 'x ').replace('w20 ', 'y ')
  expect(wordChanges(text(999), changed(text(999)))).toMatchObject({ grouped: false, parts: { length: 7 } })
  const { grouped, parts } = wordChanges(text(1000), changed(text(1000)))
  expect(grouped).toBe(true)
  expect(parts.map(({ kind }) => kind)).toEqual(['equal', 'removed', 'added', 'equal'])
  // The unchanged w12 to w18 are included, because a grouped comparison looks only for common
  // ends.
  expect(parts[1]?.text).toBe('w10 w12 w14 w16 w18 w20')

  expect(wordChanges(text(1000), text(1000))).toEqual({
    grouped: true,
    parts: [{ kind: 'equal', text: text(1000) }],
  })
  // The end must not take what the start has taken already.
  const tail = ' a'.repeat(600)
  // The start takes all 1200 old tokens, which leaves none for the end.
  expect(
    wordChanges(`${tail}`, `${tail}${tail}`)
      .parts.map(({ text: part }) => part)
      .join(''),
  ).toBe(`${tail}${tail}`)
})
