/*
 * Checks how area codes become text, including codes that only the label cache in `localStorage`
 * can name.
 */
import { expect, it } from 'vitest'
import { AREA_LABEL_CACHE_KEY } from './areas'
import { describeRadarGeography } from './radarGeography'

it.each([
  [null, 'Россия (по умолчанию)'],
  [' , ,', 'Россия (по умолчанию)'],
  ['1,113', 'Россия'],
  ['1, 1,160', 'Москва, Алматы'],
  ['16,1,1002', 'Беларусь, Москва'],
  ['1620,1,77,constructor', 'Марий Эл, Москва, Регион #77, Регион #constructor'],
])('describes %j as %s', (codes, text) => {
  // The blank label of 77 counts as no name, and `constructor` must not find the property that
  // plain objects inherit. Both fall back to their code.
  localStorage.setItem(AREA_LABEL_CACHE_KEY, JSON.stringify({ 1620: 'Марий Эл', 77: '  ' }))
  expect(describeRadarGeography(codes)).toBe(text)
})

it('does without names that can’t be read', () => {
  localStorage.setItem(AREA_LABEL_CACHE_KEY, '{broken')
  expect(describeRadarGeography('1620')).toBe('Регион #1620')
})
