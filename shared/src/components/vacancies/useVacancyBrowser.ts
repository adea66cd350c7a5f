import { computed, reactive, readonly, ref, shallowRef } from 'vue'
import type { Vacancy } from '@shared/api'
import { companyKey } from '@shared/components/filters/useCompanyBlacklist'
import { useKeptView } from '@shared/composables/useKeptView'
import { useLatest } from '@shared/composables/useLatest'
import { useLoad } from '@shared/composables/useLoad'
import { useReconnect } from '@shared/composables/useReconnect'
import { t } from '@shared/i18n'
import { failureText } from '@shared/lib/failureText'
import { readFacets, searchIndex } from './publicIndex'
import { readVacancies } from './readVacancies'
import {
  filterChips,
  freshFilters,
  type ListFilter,
  PER_PAGE,
  salaryAmount,
  salaryBounds,
  searchQuery,
  type VacancyFilters,
} from './vacancyFilters'

const pagesOf = (total: number) => Math.max(1, Math.ceil(total / PER_PAGE))

/** The search in all vacancies: its filters, and the page of results on show. Every change of a filter searches anew. */
export function useVacancyBrowser() {
  const latest = useLatest()
  const view = useKeptView('vacancy-browser', {
    filters: ref(freshFilters()),
    /** The text in the search field. It counts once the user submits it. */
    typed: ref(''),
    found: shallowRef<{ items: Vacancy[]; total: number; page: number }>({ items: [], total: 0, page: 1 }),
    requestedPage: ref(1),
    loading: ref(true),
    failure: shallowRef<{ reason: unknown } | null>(null),
  })
  const { typed, found, requestedPage, loading, failure } = view
  const filters = view.filters.value
  const facets = useLoad(readFacets, () => '', { onDemand: true })
  let requestedEmployer = filters.employer.trim()
  let isStarted = false

  /** A `silent` load leaves a failure on show until it succeeds. */
  async function load(page = 1, { silent = false } = {}): Promise<void> {
    const isCurrent = latest.begin()
    requestedPage.value = page
    requestedEmployer = filters.employer.trim()
    if (!silent) {
      loading.value = true
      failure.value = null
    }
    try {
      const next = await readPage(page, isCurrent)
      if (!isCurrent()) return
      found.value = next
      failure.value = null
    } catch (reason) {
      if (isCurrent()) failure.value = { reason }
    } finally {
      if (isCurrent()) loading.value = false
    }
  }

  const retry = () => load(requestedPage.value)
  useReconnect(async () => {
    if (failure.value) await load(requestedPage.value, { silent: true })
  })

  async function readPage(page: number, isCurrent: () => boolean) {
    for (;;) {
      const { items: received, total } = await searchIndex(searchQuery(filters, page))
      const items = readVacancies(received)
      if (items.length > 0 || page === 1 || !isCurrent()) return { items, total, page }
      // The page is gone because vacancies were closed meanwhile: the last one takes its place.
      page = Math.min(page - 1, pagesOf(total))
    }
  }

  function change(changes: Partial<VacancyFilters>): void {
    if (changes.query === '') typed.value = ''
    Object.assign(filters, changes)
    void load()
  }

  function toggle(filter: ListFilter, value: string): void {
    const values = filters[filter]
    change({
      [filter]: values.includes(value) ? values.filter((other) => other !== value) : [...values, value],
    })
  }

  /** Call it when the user has changed a field of the salary. A bound that is no amount is removed. */
  function checkSalary(): void {
    const checked = (bound: number | null) => (salaryAmount(bound) ? bound : null)
    change({ salaryMin: checked(filters.salaryMin), salaryMax: checked(filters.salaryMax) })
  }

  /** Call it when the user has left both fields: bounds that were typed the wrong way round change places. */
  function orderSalary(): void {
    const { min, max } = salaryBounds(filters)
    Object.assign(filters, { salaryMin: min, salaryMax: max })
  }

  function search(text = typed.value): Promise<void> {
    typed.value = text
    const query = text.trim()
    Object.assign(filters, { query })
    return load()
  }

  function applyEmployer(): void {
    if (filters.employer.trim() !== requestedEmployer) void load()
  }

  return reactive({
    filters,
    typed,
    items: computed(() => found.value.items),
    total: computed(() => found.value.total),
    page: computed(() => found.value.page),
    pages: computed(() => pagesOf(found.value.total)),
    loading: readonly(loading),
    error: computed(() =>
      failure.value ? failureText(failure.value.reason, t('Не удалось загрузить')) : '',
    ),
    facets: computed(() => facets.data ?? {}),
    chips: computed(() => filterChips(filters)),
    /** Begins the search when the user opens it. Returns false when it has begun before. */
    start(): boolean {
      if (isStarted) return false
      isStarted = true
      if (loading.value || failure.value) void retry()
      void facets.load()
      return true
    },
    /** The text in the search field changes. */
    type: (text: string) => (typed.value = text),
    /** Fields of filters change while the user types: the search waits until they leave the field. */
    edit: (changes: Partial<VacancyFilters>) => Object.assign(filters, changes),
    load,
    retry,
    search,
    change,
    toggle,
    checkSalary,
    orderSalary,
    applyEmployer,
    toggleEmployer(value: string) {
      filters.employer = companyKey(filters.employer) === companyKey(value) ? '' : value
      applyEmployer()
    },
    clear: () => change(freshFilters()),
  })
}
export type VacancyBrowser = ReturnType<typeof useVacancyBrowser>
