/*
 * Drives the search progress line with fake timers, from the waiting phrases to the closing
 * result, and checks separately how active filters are put into words. Timers move first, then a
 * tick lets Vue redraw before the text is read.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import SearchProgress from './SearchProgress.vue'
import { describeActiveFilters } from './vacancies/describeActiveFilters'

beforeEach(() => void vi.useFakeTimers())

async function searchFor(duration: number) {
  const progress = mount(SearchProgress, { props: { loading: true, resultCount: null } })
  vi.advanceTimersByTime(duration)
  await nextTick()
  return progress
}

it.each([
  [0, 'Запрашиваю HH.RU…осталось ~12 сек'],
  [2500, 'Дополнительно проверяю фильтры…осталось ~10 сек'],
  [10_200, 'HH.RU сейчас под нагрузкой, ещё чуть…осталось ~2 сек'],
  [60_000, 'HH.RU сейчас под нагрузкой, ещё чуть…почти готово'],
])('after %i ms tells how far the search is', async (duration, text) => {
  expect((await searchFor(duration)).text()).toBe(text)
})

// The thousands separator is matched as any white space. An unknown count or an active error ends
// with no text at all.
it.each([
  [{ resultCount: 1042 }, /^Найдено вакансий: 1\s042$/],
  [{ resultCount: 0 }, /^Ничего не найдено$/],
  [{ resultCount: null }, /^$/],
  [{ resultCount: 0, errorActive: true }, /^$/],
])('ends with %o', async (result, text) => {
  const progress = await searchFor(800)
  await progress.setProps({ loading: false, ...result })
  expect(progress.text()).toMatch(text)
  vi.advanceTimersByTime(600)
  await nextTick()
  expect(progress.text()).toBe('')
})

it('names the filters that narrow a search', () => {
  expect(describeActiveFilters({ search_mode: 'strict', area_codes: '113' })).toEqual(['точный режим поиска'])
  // Wide mode, a zero salary and empty areas do not narrow a search, so they are not named.
  expect(describeActiveFilters({ search_mode: 'wide', salary_min: 0, area_codes: '' })).toEqual([])
  expect(
    describeActiveFilters({
      search_mode: 'normal',
      salary_min: 100_000,
      salary_max: 150_000,
      area_codes: '1',
    }),
  ).toEqual(['зарплата 100 000–150 000 ₽', 'выбранные города'])
})
