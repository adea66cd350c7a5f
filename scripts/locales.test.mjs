/*
 * Pins the rules for entries of the English catalogue and for finding interface texts in
 * components. Single entries go through `entryProblems`, whole sources through `readEntries`, and
 * the division into part files through `partOf` and `catalogueParts`. The last test gives a small
 * Vue component to `interfaceTexts`.
 */
import { describe, expect, it } from 'vitest'
import { catalogueParts, entryProblems, partOf, readEntries } from './lib/catalogue.mjs'
import { interfaceTexts } from './lib/interfaceTexts.mjs'

describe('entries', () => {
  it.each([
    ['Повтори через {p0} с.', 'Try again in {p0} sec.'],
    ['{p0} из {p1}', 'of {p1}, {p0}'],
    ['3 дн.', '3 days'],
    ['Раздел «Рынок».', 'The “Market” section.'],
    ['writing::Тема', 'Topic'],
    ['Русский', 'Русский'],
    ['🚀 Запуск', '🚀 Run'],
  ])('accepts %j as %j', (key, english) => {
    expect(entryProblems({ key, english })).toEqual([])
  })

  it.each([
    ['Осталось {p0}', 'Left', 'placeholders'],
    ['Осталось {p0}', '{p0} of {p0} left', 'placeholders'],
    ['Сохранить', 'Save ', 'stray space'],
    ['Сохранить', 'Save\u00A0it', 'stray space'],
    ['Готово?', 'Done', 'closing mark'],
    ['Готово', 'Done.', 'closing mark'],
    ['Загрузка…', 'Loading...', '…'],
    ['Ещё', 'Ещё', 'Russian letters'],
    ['Telegram', 'Telegram', 'no Russian letter'],
    ['Раздел «Рынок»', 'The "Market" section', 'quotation marks'],
    ['Готово 🎉', '🎉 Done', 'pictograph'],
  ])('refuses %j as %j', (key, english, problem) => {
    // The messages are joined, so other problems may be reported as well; without a problem the
    // text is empty and the case fails.
    expect(entryProblems({ key, english }).join()).toContain(problem)
  })

  // The repeated “Нет” has to be found in the JSON text itself, since `JSON.parse` would keep just
  // “Nope”. The first value, “No”, wins. Whitespace inside a key, line breaks included, becomes
  // one space.
  it('lets areas share a text, but neither repeat it nor disagree on it', () => {
    const { entries, problems } = readEntries([
      { area: 'a', json: '{ "Да": "Yes", "Нет": "No", "Нет": "Nope" }' },
      { area: 'b', json: '{ "Да": "Yes", "Нет": "None", "Две  \\n строки": "Two lines" }' },
    ])
    expect(entries.map(({ key, english }) => [key, english])).toEqual([
      ['Да', 'Yes'],
      ['Нет', 'No'],
      ['Две строки', 'Two lines'],
    ])
    expect(problems.map(({ area }) => area)).toEqual(['a', 'a', 'b'])
  })
})

it('places entries by their keys and sorts each part by code units', () => {
  // “Запуск” belongs to part 7 but “run-state::Запуск” to part 0, so the context counts in the
  // choice.
  expect(['Тема', 'Запуск', 'run-state::Запуск', 'of::варианта'].map(partOf)).toEqual([4, 7, 0, 7])
  // By code units “Я” comes before “а” and “а” before “ё”, unlike in the alphabet. The keys must
  // not be plain integers: `Object.keys` would list those first, whatever their order in the part.
  const keys = Array.from({ length: 200 }, (_, i) => `${'ёЯа«—'[i % 5]}${i}`)
  const parts = catalogueParts(keys.map((key) => ({ key, english: 'x' }))).map((part) =>
    Object.keys(JSON.parse(part)),
  )
  expect(parts.flat().toSorted()).toEqual(keys.toSorted())
  for (const part of parts) expect(part).toEqual(part.toSorted())
})

it('finds the texts of a component, with their contexts and lines', () => {
  const component = `<script setup lang="ts">
const title = computed(() => t(open.value ? 'Открыто' : "Закрыто"))
const hint = 'Подсказка'
</script>
<template>
  <p :title="t('Тема', undefined, 'writing')" @click="say(t('Нажато')); close()">
    {{ t(\`Две
    строки\`) }}
    <b v-for="x in list" :key="x" :class="{ big: x === t('Да') }">{{ t('Итого: ' + 'всё', { p0: x }) }}</b>
  </p>
</template>`
  const texts = interfaceTexts('Some.vue', component)
  expect(texts.filter(({ translated }) => translated).map(({ key, line }) => [line, key])).toEqual([
    [2, 'Открыто'],
    [2, 'Закрыто'],
    [6, 'writing::Тема'],
    [6, 'Нажато'],
    [7, 'Две строки'],
    [9, 'Да'],
    [9, 'Итого: всё'],
  ])
  expect(texts.filter(({ translated }) => !translated).map(({ key }) => key)).toEqual(['Подсказка'])
})
