/*
 * Checks how the chosen places become a comma-separated text and how such a text is read back, and
 * what is kept of the answers to a place search. The two directions are not exact mirrors: reading
 * drops cities that their country already covers.
 */
import { describe, expect, it } from 'vitest'
import { assembleAreaCodes, CURATED_COUNTRIES, parseAreaCodes, parseSuggestResponse } from './areas'

it('offers every area once, so that a text can be read back', () => {
  const ids = CURATED_COUNTRIES.flatMap(({ code, cities }) => [code, ...cities.map((city) => city.code)])
  expect(ids).toEqual([...new Set(ids)])
})

it.each([
  ['all', ['1'], [], ''],
  ['', ['1'], ['237'], '237'],
  ['113', [], [], '113'],
  ['113', ['2', '1'], [], '2,1'],
  ['113', [], ['237', '237'], '113,237'],
])('writes %j with the cities %j and the areas %j as %j', (country, cities, found, text) => {
  expect(assembleAreaCodes(country, new Set(cities), found)).toBe(text)
})

// A country's id wins over a city's, so in `1,40` the city becomes a custom area. With cities
// alone the order of the table decides, not that of the text: `2759,1` selects 113.
it.each([
  [null, 'all', [], []],
  [' , ', 'all', [], []],
  ['113', '113', [], []],
  ['1 , 2', '113', ['1', '2'], []],
  ['113,1', '113', [], []],
  ['113,40', '113', [], ['40']],
  ['1,40', '40', [], ['1']],
  ['2759,1', '113', ['1'], ['2759']],
  ['237,237', '', [], ['237', '237']],
])('reads %j', (text, country, cities, customIds) => {
  expect(parseAreaCodes(text)).toEqual({ country, cities, customIds })
})

describe('suggestions', () => {
  it('have the names of the areas around them', () => {
    const parent = { text: 'Краснодарский край', parent: { text: 'Россия', parent: null } }
    // The id 0 is valid, so a check for truthiness would lose the first item.
    const items = [{ id: 0, text: 'Сочи', parent }, { id: '5' }, { text: 'Без номера' }, null]
    expect(parseSuggestResponse({ items })).toEqual([
      { id: '0', name: 'Сочи', parentPath: 'Краснодарский край · Россия' },
    ])
  })

  it.each([[null], [{}], [{ items: 'нет' }], ['текст']])('are empty for %j', (answer) => {
    expect(parseSuggestResponse(answer)).toEqual([])
  })
})
