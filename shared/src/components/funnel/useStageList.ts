import { computed, nextTick, onMounted, reactive, ref, shallowRef, watch } from 'vue'
import {
  api,
  ApiError,
  type FunnelCard,
  type FunnelOutcome,
  type FunnelStage,
  type FunnelStagePage,
  type QueryFilters,
} from '@shared/api'
import { usePagedList } from '@shared/composables/usePagedList'
import { t } from '@shared/i18n'
import { changeOnServer } from '@shared/lib/changeOnServer'
import { failureText } from '@shared/lib/failureText'
import { lookForHhSwitch } from '@shared/lib/requireHhAccount'

const PAGE = 50

/**
 * Loads all applications of a stage, one page after another, and starts again when the filters change. `changed` is
 * called when the user has moved an application to another stage, even if the list was closed meanwhile.
 */
export function useStageList(stage: FunnelStage, filters: () => QueryFilters, changed: () => void) {
  /** `scope` comes from the first page, so that all pages are about the same HH account and the same moment. */
  async function read(offset: number, limit: number, scope: QueryFilters | null): Promise<FunnelStagePage> {
    try {
      return await api.getFunnelStage(stage, { ...filters(), ...scope, offset, limit })
    } catch (failure) {
      // Most likely the user has switched to another HH account elsewhere. Once that is known, the funnel reloads and
      // passes new filters to this list, which then reloads too.
      if (failure instanceof ApiError && failure.status === 409) await lookForHhSwitch()
      throw failure
    }
  }
  const list = usePagedList<FunnelStagePage>(
    (offset, shown) => read(offset, PAGE, scopeOf(shown)),
    (failure) => failureText(failure, t('Не удалось загрузить список')),
  )
  onMounted(list.load)
  watch(filters, list.load, { flush: 'sync' })

  const movingId = ref<number | null>(null)
  const failed = shallowRef<{ card: FunnelCard; target: FunnelOutcome | null; reason: unknown } | null>(null)

  /**
   * Returns true if the server no longer has the card in this stage. Tells whether a move whose answer was lost has
   * succeeded.
   */
  async function hasLeft(card: FunnelCard): Promise<boolean> {
    const index = list.items.indexOf(card)
    const [there] = (await read(index, 1, scopeOf(list.answer))).items ?? []
    return there?.id !== card.id
  }

  async function move(card: FunnelCard, target: FunnelOutcome | null): Promise<void> {
    const isBusy = list.loading || list.loadingMore || movingId.value !== null
    if (isBusy || target === (card.outcome ?? null)) return
    failed.value = null
    movingId.value = card.id
    try {
      await changeOnServer(
        () => api.patchApplicationOutcome(card.id, target),
        () => hasLeft(card),
      )
      // Enable the other controls before the card is removed: focus then moves to the card that takes its place, and a
      // disabled control can't have it.
      movingId.value = null
      await nextTick()
      list.update((shown) => {
        const items = (shown.items ?? []).filter(({ id }) => id !== card.id)
        const total = Math.max(0, (shown.total ?? 0) - 1)
        return { ...shown, items, total, has_more: items.length < total }
      })
      changed()
    } catch (reason) {
      failed.value = { card, target, reason }
      movingId.value = null
    }
  }

  return reactive({
    list,
    movingId,
    moveError: computed(() =>
      failed.value ? failureText(failed.value.reason, t('Не удалось перенести карточку')) : '',
    ),
    move,
    retryMove: () => failed.value && move(failed.value.card, failed.value.target),
  })
}

function scopeOf(answer: { as_of?: string; session_id?: number; owner_id?: number } | null): QueryFilters {
  const { as_of, session_id, owner_id } = answer ?? {}
  return Object.fromEntries(
    Object.entries({ as_of, session_id, owner_id }).filter(
      ([, value]) => value !== undefined && value !== null,
    ),
  ) as QueryFilters
}
