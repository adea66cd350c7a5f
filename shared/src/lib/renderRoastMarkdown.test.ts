/*
 * Checks the conversion of a review's markup to HTML, both as one string with `<br>` and as the
 * separate lines of a reading text.
 */
import { expect, it } from 'vitest'
import { reviewLines } from '@shared/components/roast/reviewLines'
import { renderRoastMarkdown } from './renderRoastMarkdown'

// A heading needs one to three `#` at the very start of a line, a space and some text; anything
// else stays as typed. Markup doesn't reach across a line break. The text isn't HTML yet, so even
// `&amp;` is escaped once more.
it.each([
  ['# А\n## Б\n### В', [17, 16, 15].map((px, i) => `<strong style="font-size:${px}px">${'АБВ'[i]}</strong>`)],
  ['#### А\n#Б\n # В\n## ', ['#### А', '#Б', ' # В', '## ']],
  ['**жирно** и *косо*, **а это нет', ['<strong>жирно</strong> и <em>косо</em>, **а это нет']],
  ['2*3*4 и `код`', ['2<em>3</em>4 и <code>код</code>']],
  ['**через\nстроку**', ['**через', 'строку**']],
  [`<img src="x" onerror='a()'> &amp;`, ['&lt;img src=&quot;x&quot; onerror=&#39;a()&#39;&gt; &amp;amp;']],
])('converts %j', (text, lines) => {
  expect(renderRoastMarkdown(text)).toBe(lines.join('<br>'))
})

it('gives a reading text its headings and paragraphs', () => {
  // The array must match in length too, so empty lines give no entries of their own; a blank line
  // only sets `apart` on the next one.
  expect(reviewLines('## Опыт: **14 млн**\nСильный.\n\nНо <b>длинный</b>.\n')).toMatchObject([
    { kind: 'heading', html: 'Опыт: <strong>14 млн</strong>' },
    { kind: 'text', html: 'Сильный.', apart: false },
    { kind: 'text', html: 'Но &lt;b&gt;длинный&lt;/b&gt;.', apart: true },
  ])
})
