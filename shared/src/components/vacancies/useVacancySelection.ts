import { computed, reactive, type Ref, ref, watch } from 'vue'
import type { Vacancy, VacancyId } from '@shared/api'
import { useKeptView } from '@shared/composables/useKeptView'
import { useLatest } from '@shared/composables/useLatest'

/**
 * Which vacancy of the list is open. In a wide window it is always one, which stands beside the list; in a narrow one
 * it opens in its place, and a second click closes it.
 */
export function useVacancySelection(list: () => readonly Vacancy[], isWide: Readonly<Ref<boolean>>) {
  const { selectedId, selectSource, expandedId } = useKeptView('vacancy-selection', {
    selectedId: ref<VacancyId | null>(null),
    selectSource: ref<'auto' | 'user'>('auto'),
    expandedId: ref<VacancyId | null>(null),
  })
  /** Cancelled when the user opens another vacancy or list. */
  const opened = useLatest()
  const selected = computed(() => list().find(({ id }) => id === selectedId.value))

  watch(
    [list, isWide],
    ([vacancies, wide]) => {
      const [first] = vacancies
      if (!first) selectedId.value = null
      else if (wide && !selected.value) {
        selectSource.value = 'auto'
        selectedId.value = first.id
      }
    },
    { immediate: true },
  )

  function choose(id: VacancyId): void {
    opened.cancel()
    if (isWide.value) {
      selectSource.value = 'user'
      selectedId.value = id
    } else {
      expandedId.value = expandedId.value === id ? null : id
    }
  }

  /**
   * Call it before a vacancy is removed from the list: the one that takes its place opens. Returns a function for when
   * the vacancy is back in the list, which opens it again unless the user has opened another one.
   */
  function moveOn(id: VacancyId): () => void {
    if (selectedId.value !== id) return () => {}
    const isCurrent = opened.capture()
    const place = list().findIndex((vacancy) => vacancy.id === id)
    const next = list()[place + 1] ?? list()[place - 1]
    selectedId.value = next?.id ?? null
    return () => {
      if (isCurrent() && list().some((vacancy) => vacancy.id === id)) selectedId.value = id
    }
  }

  return reactive({
    selected,
    /** Whether the page chose the vacancy, rather than the user. */
    isAuto: computed(() => selectSource.value === 'auto'),
    expandedId,
    choose,
    moveOn,
    /** Closes the vacancy that is open in its place. Call it when the user opens another list. */
    fold() {
      opened.cancel()
      expandedId.value = null
    },
  })
}
export type VacancySelection = ReturnType<typeof useVacancySelection>
