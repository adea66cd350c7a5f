/*
 * Runs the writer functions directly, without the service, on one Russian brief whose two facts
 * both contain figures. The second test feeds a written article back in as the current text.
 */
import { expect, it } from 'vitest'
import { type Brief, makePosts, rewriteText, writeText } from './studioWriter'

const BRIEF: Brief = {
  format: 'article',
  language: 'ru',
  tone: 'professional',
  topic: 'Отчёт, который никто не читал',
  audience: 'Руководители аналитики',
  outline: '',
  current_text: '',
  sources: [{ text: 'Подготовка занимала 31 час в неделю. Файл открывали девять человек из 26.' }],
}

it('writes from the author’s facts and asks to check their figures', () => {
  const { body_markdown: body, review_items: items } = writeText(BRIEF)
  expect(body).toContain('31 час в неделю')
  expect(items.map(({ text }) => text)).toEqual([
    'Подготовка занимала 31 час в неделю.',
    'Файл открывали девять человек из 26.',
  ])
  // The Russian facts and audience are left out of an English text. The topic appears only in the
  // title.
  expect(writeText({ ...BRIEF, language: 'en' }).body_markdown).not.toMatch(/[а-яё]/i)
})

it('makes a text shorter, and three different posts of it', () => {
  const article = { ...BRIEF, current_text: writeText(BRIEF).body_markdown }
  const shorter = rewriteText(article, 'shorten').body_markdown
  // At least a fifth of the length has to go.
  expect(shorter.length).toBeLessThan(article.current_text.length * 0.8)
  const posts = makePosts(article).posts.map((post) => post.body_markdown)
  // Identical posts would collapse in the set.
  expect(new Set(posts).size).toBe(3)
})
