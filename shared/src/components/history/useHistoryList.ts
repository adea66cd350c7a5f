import { computed, onMounted, reactive, watch } from 'vue'
import { api, type ApplicationRecord } from '@shared/api'
import { itemsOf } from '@shared/api/endpoints/call'
import { useLatest } from '@shared/composables/useLatest'
import { useLoad } from '@shared/composables/useLoad'
import { usePagedList } from '@shared/composables/usePagedList'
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
/**
 * The records wait that long for the list of open steps, so that usually both appear together and the steps don't push
 * the records down.
 */
const STEPS_WAIT_MS = 1000

interface Page {
  items: ApplicationRecord[]
  has_more: boolean
  /** How many records the server has sent so far, including repeated ones. */
  received: number
}

/**
 * Loads the applications that fit the filters, page by page, and finds out for which of them the user still has to do a
 * step on HH.
 */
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
      // This changes the address, which starts a new load. The result of this one is then ignored.
      if (slice.period && !slice.as_of && applied) await filters.pinSlice(applied)
    }
    // The user may have switched to another HH account since the first page, which this page would not belong to.
    // `requireHhAccount` then throws, and the list reloads.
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
      // Applications that were sent meanwhile shift the pages. A page may then repeat records that are already shown,
      // or hold nothing else; in that case read the next one.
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
    /** The records to show. Empty while the list loads, and after a failure. */
    shown,
    /** Whether there are records. Stays true while a list with other filters loads. */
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
