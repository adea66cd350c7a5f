import { computed, onMounted, reactive, watch } from 'vue'
import { api, type ApplicationRecord } from '@shared/api'
import { useLatest } from '@shared/composables/useLatest'
import { useLoad } from '@shared/composables/useLoad'
import { itemsOf, usePagedList } from '@shared/composables/usePagedList'
import { t } from '@shared/i18n'
import { invalidSliceText, sliceMismatch } from '@shared/lib/applicationHistoryContext'
import { failureText } from '@shared/lib/failureText'
import {
  type ManualAction,
  manualActionEventMetadata,
  manualActionReminderKey,
} from '@shared/lib/manualApplicationAction'
import { requireHhAccount } from '@shared/lib/requireHhAccount'
import { waitAtMost } from '@shared/utils/waitAtMost'
import { MANUAL_PENDING_LIMIT, openManualSteps } from './openManualSteps'
import type { HistoryFilters } from './useHistoryFilters'

const PAGE_SIZE = 50
/** Steps that arrive this soon after the records appear with them, and don't push the list down. */
const STEPS_WAIT_MS = 200

interface Page {
  items: ApplicationRecord[]
  has_more: boolean
  /** How many records the server has sent, with those that were already shown. */
  received: number
}

/** The records of the history that fit the filters, and the steps on HH that are left to the user. */
export function useHistoryList(filters: HistoryFilters) {
  const latest = useLatest()

  const listedSteps = useLoad(
    async () => ({
      items: await api.getPendingManualApplications(MANUAL_PENDING_LIMIT).then(
        ({ items = [] }) => items,
        () => null,
      ),
    }),
    () => '',
  )

  async function readPage(offset: number): Promise<readonly ApplicationRecord[]> {
    const isCurrent = latest.begin()
    const { status, platform, search, slice, hasSlice } = filters
    const answer = await api.getApplications(status, PAGE_SIZE, offset, platform, search, slice)
    if (isCurrent() && hasSlice) {
      const applied = answer.history_context
      const mismatch = sliceMismatch(slice, applied)
      if (mismatch) throw new Error(mismatch)
      // The new address starts a load of its own, which takes the place of this one.
      if (slice.period && !slice.as_of && applied) await filters.pinSlice(applied)
    }
    // The answer may be another account's. If so, the whole list loads anew.
    if (offset > 0 && slice.session_id === undefined) await requireHhAccount()
    return itemsOf(answer)
  }

  const list = usePagedList(
    async (offset, shown: Page | null): Promise<Page> => {
      if (filters.sliceInvalid) throw new Error(invalidSliceText())
      const steps = offset === 0 && listedSteps.load()
      const known = new Set(shown?.items.map(({ id }) => id))
      let received = shown?.received ?? 0
      let size: number
      let items: ApplicationRecord[]
      // New applications shift the pages, so that one may begin with records that are already shown, or hold no others.
      do {
        const page = await readPage(received)
        size = page.length
        received += size
        items = page.filter(({ id }) => !known.has(id))
      } while (size === PAGE_SIZE && items.length === 0)
      if (steps) await waitAtMost(STEPS_WAIT_MS, steps)
      return { items, has_more: size === PAGE_SIZE, received }
    },
    (failure) => failureText(failure, t('Ошибка загрузки')),
    { moreErrorText: (failure) => failureText(failure, t('Не удалось загрузить ещё')), perHhAccount: true },
  )

  const shown = computed(() => (list.loading || list.error ? [] : list.items))
  const steps = computed(() =>
    listedSteps.loading
      ? new Map<ApplicationRecord, ManualAction>()
      : openManualSteps(shown.value, listedSteps.data?.items ?? null),
  )

  const reported = new Set<string>()
  const report = (event: string, record: ApplicationRecord, step: ManualAction) =>
    void api.trackEvent(event, manualActionEventMetadata(record, step, 'history'))
  watch(steps, (open) => {
    for (const [record, step] of open) {
      const key = manualActionReminderKey(record)
      if (reported.has(key)) continue
      reported.add(key)
      report('manual_hh_action_shown', record, step)
    }
  })

  watch(() => filters.query, list.load, { flush: 'sync' })
  onMounted(list.load)

  return reactive({
    /** Empty while the list loads and after a failure. */
    shown,
    /** Whether there are records, also while others load in their place. */
    hasRecords: computed(() => !list.error && list.items.length > 0),
    loading: computed(() => list.loading),
    error: computed(() => list.error),
    hasMore: computed(() => list.hasMore),
    loadingMore: computed(() => list.loadingMore),
    moreError: computed(() => list.moreError),
    steps,
    load: list.load,
    loadMore: list.loadMore,
    stepOpened: (record: ApplicationRecord, step: ManualAction) =>
      report('manual_hh_action_opened', record, step),
  })
}
