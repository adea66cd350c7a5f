/*
 * Fixes the texts, icons and classes that vacancies are shown with: salaries, ages, work formats,
 * levels and scores. The interface language is shared state, so it is set back to Russian after
 * each test.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { installInterfaceTranslations, setInterfaceLanguage } from '@shared/i18n'
import {
  formatLevelLabel,
  formatSalary,
  formatWorkFormatIcon,
  formatWorkFormatLabel,
  scoreClass,
  timeAgo,
  vacancyFormats,
} from './vacancyFormat'

afterEach(() => setInterfaceLanguage('ru'))

// Thousands are shortened only when no given bound would lose digits: 150,500 to 200,000 is
// written out in full on both sides. A bound of zero counts as not given.
it.each([
  [150_000, 150_000, '₽', '150 000 ₽'],
  [150_000, 200_000, '₽', '150–200к ₽'],
  [150_000, 200_000, null, '150–200к'],
  [150_500, 200_000, '₽', '150 500–200 000 ₽'],
  [1_500_000, null, '₸', 'от 1 500к ₸'],
  [0, 90_000, '', 'до 90к'],
  [90_500, undefined, 'USD', 'от 90 500 USD'],
  [null, 90_500, '₽', 'до 90 500 ₽'],
  [0, 0, '₽', ''],
  [undefined, null, '₽', ''],
])('writes a salary of %s to %s %s as "%s"', (salary_min, salary_max, currency, text) => {
  // The text has non-breaking spaces, replaced here so that the expected values can be typed
  // plainly.
  expect(formatSalary({ salary_min, salary_max, currency }).replaceAll('\u00A0', ' ')).toBe(text)
})

/**
 * Months count from zero, so 9 is October. From noon on the 14th, 30 hours back is the 13th, hence
 * "вчера".
 */
const NOW = new Date(2026, 9, 14, 12)
const MINUTE = 60_000

it.each([
  [-1, ''],
  [1 / 3, '1 мин назад'],
  [59, '59 мин назад'],
  [60, '1 ч назад'],
  [24 * 60 - 1, '23 ч назад'],
  [30 * 60, 'вчера'],
  [48 * 60, '2 дня назад'],
  [7 * 24 * 60, '7 октября'],
  [NaN, ''],
])('says when it was %s minutes ago: "%s"', (minutes, text) => {
  // `toISOString` throws on an invalid date, so NaN stands for a text that is no date. A moment in
  // the future gives an empty text, too.
  const moment = Number.isNaN(minutes) ? 'soon' : new Date(NOW.getTime() - minutes * MINUTE).toISOString()
  vi.setSystemTime(NOW)
  expect(timeAgo(moment, NOW)).toBe(text)
})

it('names formats and levels in the language that holds now, and unknown ones not at all', () => {
  expect([formatWorkFormatLabel('office'), formatLevelLabel('intern')]).toEqual(['Офис', 'Стажёр'])
  installInterfaceTranslations({ Офис: 'Office' })
  setInterfaceLanguage('en')
  // The labels are read after the switch, so the list must not keep those of the earlier language.
  expect(vacancyFormats.map(({ label }) => label).at(-1)).toBe('Office')
  expect([formatWorkFormatLabel('unknown'), formatLevelLabel(null)]).toEqual(['', ''])
  expect([formatWorkFormatIcon('office'), formatWorkFormatIcon('unknown')]).toEqual(['building', 'layers'])
})

it('judges a score as it is, unrounded', () => {
  // 89.9 would reach the top class if it were rounded. NaN gets the lowest one.
  expect([90, 89.9, 70, 50, 49, NaN].map(scoreClass)).toEqual([
    'score-strong',
    'score-good',
    'score-good',
    'score-ok',
    'score-low',
    'score-low',
  ])
})
