import { computed, onMounted, reactive, ref, shallowRef } from 'vue'
import {
  api,
  type FunnelCard,
  type FunnelOutcome,
  type FunnelSnapshot,
  type FunnelStage,
  type QueryFilters,
} from '@shared/api'
import { useHhSwitch } from '@shared/composables/useHhSwitch'
import { useLatest } from '@shared/composables/useLatest'
import { useLoad } from '@shared/composables/useLoad'
import { useRefetchOnReturn } from '@shared/composables/useRefetchOnReturn'
import { useToast } from '@shared/composables/useToast'
import type { PlatformKey } from '@shared/constants/platforms'
import { t } from '@shared/i18n'
import { changeOnServer } from '@shared/lib/changeOnServer'
import { failureText } from '@shared/lib/failureText'
import { lookForHhSwitch } from '@shared/lib/requireHhAccount'
import { formatMonthLabelLong } from '@shared/utils/formatMonthLabel'
import { countFunnel, monthOf, monthsOf, periodRange } from './countFunnel'
import { FIRST_MONTH, MONTH_RE, type Period, PERIOD_FILTERS, stageLabel } from './funnelStages'
import { useContactNotes } from './useContactNotes'

/** The stage whose full list is open; these are the props of `FunnelStageList`. */
interface OpenStage {
  stage: FunnelStage
  label: string
  scope: string
  filters: QueryFilters
}

/**
 * Throws if the answer has no numbers. Zeros in their place would look as if the user had never applied to anything.
 */
async function readFunnel(): Promise<FunnelSnapshot> {
  const { stages, cards, ...others }: Partial<FunnelSnapshot> = await api.getFunnel()
  if (!stages) throw new TypeError('The funnel has no stages.')
  return { stages, cards: cards ?? ({} as FunnelSnapshot['cards']), ...others }
}

const changeOf = ({ outcome_at: at }: FunnelCard) => Date.parse(at ?? '') || 0

/** Returns the ids of the cards that an employer has answered, or that were moved, since the snapshot before. */
function changedSince(before: FunnelSnapshot | null, { cards }: FunnelSnapshot): Set<number> {
  const known = Math.max(
    0,
    ...Object.values(before?.cards ?? {})
      .flat()
      .map(changeOf),
  )
  const changed = Object.values(cards)
    .flat()
    .filter((card) => known > 0 && changeOf(card) > known)
  return new Set(changed.map(({ id }) => id))
}

/**
 * Returns whether a card is now in `stage`. For a long stage the server sends only some cards, so a card that is
 * missing in both stages may be in the part of `stage` that wasn't sent.
 */
function holdsCard(
  { cards, stages }: FunnelSnapshot,
  id: number,
  stage: FunnelStage,
  before: FunnelStage,
): boolean {
  const isIn = (other: FunnelStage) => cards[other]?.some((card) => card.id === id) ?? false
  return isIn(stage) || (!isIn(before) && (cards[stage]?.length ?? 0) < (stages[stage] ?? 0))
}

/** The state of the funnel page, which passes it to all of its components as `funnel`. */
export function useFunnel() {
  const toast = useToast()
  /**
   * When the shown data was loaded. Periods such as "last 7 days" and ages such as "3 hours ago" are counted from then,
   * so they only change together with the data.
   */
  const loadedAt = ref(Date.now())
  /** Cards that have changed since the previous load. They are highlighted for a moment. */
  const changedIds = shallowRef<ReadonlySet<number>>(new Set())
  const loaded = useLoad(readFunnel, (failure) => failureText(failure, ''), {
    perHhAccount: true,
    onAnswer(snapshot) {
      loadedAt.value = Date.now()
      changedIds.value = changedSince(loaded.data, snapshot)
      // The data was dropped because another HH account has become active. If the full list of a stage is open, it now
      // shows the applications of that account.
      if (!loaded.data && openList.value) openList.value = listOf(openList.value.stage, snapshot)
    },
  })
  const reloads = useLatest()
  // `loaded` then loads again by itself.
  useHhSwitch(reloads.cancel)

  /**
   * Reloads while the old data stays visible. Returns false if that failed, but true if a newer reload has taken over.
   */
  async function reload(): Promise<boolean> {
    const isNewest = reloads.begin()
    // The user may have switched to another HH account elsewhere, and the new numbers would be about that one.
    void lookForHhSwitch()
    return (await loaded.refresh()) || !isNewest()
  }
  onMounted(loaded.load)
  useRefetchOnReturn(reload)

  const platform = ref<PlatformKey | 'all'>('all')
  const period = ref<Period>('all')
  /** What is wrong with the month that the user has typed. */
  const monthProblem = ref<'format' | 'range' | null>(null)
  const month = computed(() => (period.value.startsWith('m:') ? period.value.slice(2) : ''))
  const thisMonth = computed(() => monthOf(new Date(loadedAt.value)))
  const count = computed(() =>
    countFunnel(loaded.data, { platform: platform.value, period: period.value }, loadedAt.value),
  )

  /** Selects the month that the user has typed. Returns false if it is not a valid one. */
  function selectMonth(value: string): boolean {
    const typed = value.trim()
    if (!typed) return false
    if (!MONTH_RE.test(typed)) monthProblem.value = 'format'
    else monthProblem.value = typed < FIRST_MONTH || typed > thisMonth.value ? 'range' : null
    if (monthProblem.value) return false
    period.value = `m:${typed}`
    return true
  }

  const openList = ref<OpenStage | null>(null)
  function listOf(stage: FunnelStage, snapshot: FunnelSnapshot | null): OpenStage {
    const { since, until } = periodRange(period.value, loadedAt.value)
    return {
      stage,
      label: stageLabel(stage),
      scope: month.value
        ? formatMonthLabelLong(month.value)
        : (PERIOD_FILTERS.find(({ value }) => value === period.value)?.label ?? ''),
      filters: {
        ...snapshot?.context,
        ...(platform.value !== 'all' && { platform: platform.value }),
        ...(since && { applied_since: since.toISOString() }),
        ...(until && { applied_until: until.toISOString() }),
      },
    }
  }

  const movingIds = reactive(new Set<number>())
  /** The card that the user has just moved. It is highlighted in its new column and gets focus there. */
  const arrivedId = ref<number | null>(null)

  async function moveCard(card: FunnelCard, outcome: FunnelOutcome | null): Promise<void> {
    const from = card.outcome ?? null
    if (outcome === from || movingIds.has(card.id)) return
    movingIds.add(card.id)
    arrivedId.value = null
    let isShown = false
    try {
      await changeOnServer(
        () => api.patchApplicationOutcome(card.id, outcome),
        // Not through `loaded`, which stops when the user leaves the page: the message below is for them too.
        async () => holdsCard(await readFunnel(), card.id, outcome ?? 'sent', from ?? 'sent'),
      )
      isShown = await reload()
      if (!isShown) toast.info(t('Карточка перенесена, но экран не обновился — обнови его чуть позже.'))
    } catch {
      toast.error(t('Не удалось перенести карточку.'))
    }
    movingIds.delete(card.id)
    if (isShown) arrivedId.value = card.id
  }

  const contacts = computed(() => loaded.data?.contacts ?? [])
  const notes = useContactNotes(contacts, (id, note) =>
    loaded.update((shown) => ({
      ...shown,
      contacts: shown.contacts?.map((contact) => (contact.id === id ? { ...contact, note } : contact)),
    })),
  )

  return reactive({
    snapshot: computed(() => loaded.data),
    loading: computed(() => loaded.loading),
    /** Why there is nothing to show; empty if the reason isn't known. */
    error: computed(() => loaded.error),
    loadedAt,
    load: loaded.load,
    reload,

    platform,
    selectPlatform: (value: PlatformKey | 'all') => (platform.value = value),
    period,
    selectPeriod: (value: Period) => (period.value = value),
    month,
    months: computed(() => monthsOf(loaded.data)),
    monthError: computed(() => {
      if (monthProblem.value === 'format') return t('Введи месяц в формате ГГГГ-ММ, например 2026-09')
      return monthProblem.value
        ? t('Введи месяц с {p0} по {p1}', { p0: FIRST_MONTH, p1: thisMonth.value })
        : ''
    }),
    selectMonth,
    /** The cards and numbers that pass the filters. */
    count,

    openList,
    openStage: (stage: FunnelStage) => (openList.value = listOf(stage, loaded.data)),
    movingIds,
    arrivedId,
    changedIds,
    moveCard,

    contacts,
    notes,
  })
}
export type Funnel = ReturnType<typeof useFunnel>
