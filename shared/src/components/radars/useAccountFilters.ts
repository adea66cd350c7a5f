import { computed, reactive, ref, shallowRef } from 'vue'
import type { Radar, RadarFilters, UserSettings } from '@shared/api'
import { useLoad } from '@shared/composables/useLoad'
import { t } from '@shared/i18n'
import { launchFiltersDiverged } from '@shared/lib/launchFiltersDivergence'
import { HhAccountChanged, requireHhAccount } from '@shared/lib/requireHhAccount'
import { normalizeSelectedResume } from '@shared/lib/resumeSelection'
import { settingsQuery } from '@shared/lib/serverQueries'
import { accountFiltersModel, isEmptyFilters, serializeFilters } from './radarFilters'
import type { RadarDraft } from './radarRecord'

type Outcome = 'applied' | 'cleared' | 'unset' | 'same' | 'other_account' | 'error'

interface CopyNote {
  tone: 'good' | 'info' | 'bad'
  text: string
}

const NOTES: Record<Outcome, () => CopyNote> = {
  applied: () => ({ tone: 'good', text: t('Фильтры обновлены из настроек аккаунта') }),
  cleared: () => ({ tone: 'good', text: t('Фильтры очищены — в настройках аккаунта они не заданы') }),
  unset: () => ({ tone: 'info', text: t('В настройках аккаунта фильтры не заданы — обновлять нечего') }),
  same: () => ({ tone: 'info', text: t('Фильтры уже совпадают с настройками аккаунта') }),
  other_account: () => ({
    tone: 'bad',
    text: t(
      'Сейчас выбран другой HH-аккаунт — его фильтры в этот запуск не копируем. Переключись на аккаунт запуска и повтори.',
    ),
  }),
  error: () => ({ tone: 'bad', text: t('Не удалось загрузить настройки аккаунта. Попробуй ещё раз') }),
}

interface AccountSnapshot {
  id: number | null
  filters: RadarFilters
}

/**
 * The HH account's own filters beside those of a radar: a new radar starts with a copy, an open one gets it on request
 * and says when the two differ. `onFilled` is called with the copy for a new radar.
 */
export function useAccountFilters(
  radar: Radar | null,
  draft: RadarDraft,
  onFilled: (filters: RadarFilters) => void,
) {
  /** The account whose filters a new radar has. */
  const filledFrom = ref<number | null>()
  /** The address of the account's chosen resume. */
  const resume = ref<string | null>(null)
  const copying = ref(false)
  /** How the last copy ended, and the filters as they were then. */
  const copied = shallowRef<{ outcome: Outcome; filters: string } | null>(null)
  const untouched = serializeFilters(draft.filters)

  const stored = useLoad(
    async () => snapshot(await settingsQuery.refresh()),
    () => NOTES.error().text,
    { perHhAccount: true, onDemand: radar !== null, onAnswer: fill },
  )
  const account = computed(() => stored.data)
  if (!radar) void stored.load()

  function snapshot(settings: UserSettings): AccountSnapshot & { resume: string | null } {
    return {
      id: settings.hh_session_id ?? null,
      filters: accountFiltersModel(settings.filters),
      resume: normalizeSelectedResume(settings.selected_resume_url),
    }
  }

  /** A new radar gets the filters of the account that it will belong to, unless the user was quicker. */
  function fill(now: AccountSnapshot & { resume: string | null }): void {
    resume.value = now.resume
    if (radar || filledFrom.value === now.id) return
    const isFirst = filledFrom.value === undefined
    filledFrom.value = now.id
    if (isFirst && serializeFilters(draft.filters) !== untouched) return
    draft.filters = { ...now.filters }
    onFilled(draft.filters)
  }

  /**
   * Call it before a new radar is created. Rejects when the account's filters can't be read, or when another account has
   * become active: the radar would belong to that one.
   */
  async function requireFilled(): Promise<void> {
    try {
      await requireHhAccount(filledFrom.value)
      if (filledFrom.value === undefined) fill(snapshot(await settingsQuery.ensure()))
    } catch (failure) {
      if (failure instanceof HhAccountChanged) {
        const now = settingsQuery.data.value
        if (now) fill(snapshot(now))
        throw failure
      }
      throw new Error(
        t('Не удалось прочитать фильтры аккаунта HH, поэтому запуск не создан. Попробуй ещё раз.'),
        { cause: failure },
      )
    }
  }

  async function copy(): Promise<void> {
    if (copying.value) return
    copying.value = true
    copied.value = null
    const isRead = await stored.refresh()
    const outcome = isRead && account.value ? replace(account.value) : 'error'
    copied.value = { outcome, filters: serializeFilters(draft.filters) }
    copying.value = false
  }

  const isOwnAccount = ({ id }: AccountSnapshot) => (radar?.hh_session_id ?? null) === id

  function replace(now: AccountSnapshot): Outcome {
    if (radar && !isOwnAccount(now)) return 'other_account'
    const isSame = serializeFilters(draft.filters) === serializeFilters(now.filters)
    draft.filters = { ...now.filters }
    if (isEmptyFilters(now.filters)) return isSame ? 'unset' : 'cleared'
    return isSame ? 'same' : 'applied'
  }

  /** Goes away as soon as a filter is changed. */
  const note = computed(() => {
    const last = copied.value
    if (!last) return null
    return last.outcome === 'error' || last.filters === serializeFilters(draft.filters)
      ? NOTES[last.outcome]()
      : null
  })

  /** Reads the account's filters, to say whether they differ. */
  function compare(): void {
    if (radar && !account.value) void stored.refresh()
  }

  const differs = computed(
    () =>
      radar !== null &&
      account.value !== null &&
      isOwnAccount(account.value) &&
      launchFiltersDiverged(draft.filters, account.value.filters, {
        // Only radars that apply have a threshold.
        ignore: draft.mode === 'apply' ? [] : ['min_match_score'],
      }),
  )

  return reactive({
    filledFrom,
    resume,
    /** A new radar still waits for the account's filters. */
    loading: computed(() => !radar && filledFrom.value === undefined && stored.loading),
    /** A new radar couldn't get them. */
    failed: computed(() => !radar && filledFrom.value === undefined && stored.error !== ''),
    requireFilled,
    copy,
    copying,
    note,
    compare,
    differs,
    forgetNote: () => (copied.value = null),
  })
}
