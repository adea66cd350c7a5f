import { computed, reactive, ref, shallowRef } from 'vue'
import type { Radar, RadarFilters, UserSettings } from '@shared/api'
import { useLatest } from '@shared/composables/useLatest'
import { t } from '@shared/i18n'
import { launchFiltersDiverged } from '@shared/lib/launchFiltersDivergence'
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

/** Null after a failure, and for settings without filters: a copy would empty those of the radar. */
const readable = (answer: Promise<UserSettings>): Promise<UserSettings | null> =>
  answer.then((settings) => (settings.filters ? settings : null)).catch(() => null)

/**
 * The HH account's own filters beside those of a radar: a new radar starts with a copy, an open one gets it on request
 * and says when the two differ. `onFilled` is called with the copy for a new radar.
 */
export function useAccountFilters(
  radar: Radar | null,
  draft: RadarDraft,
  onFilled: (filters: RadarFilters) => void,
) {
  const isShown = useLatest().capture()
  const account = shallowRef<{ id: number | null; filters: RadarFilters } | null>(null)
  /** The address of the account's chosen resume. */
  const resume = ref<string | null>(null)
  const copying = ref(false)
  /** How the last copy ended, and the filters as they were then. */
  const copied = shallowRef<{ outcome: Outcome; filters: string } | null>(null)

  const isOwnAccount = () => (radar?.hh_session_id ?? null) === account.value?.id

  function take(settings: UserSettings): RadarFilters {
    const filters = accountFiltersModel(settings.filters)
    account.value = { id: settings.hh_session_id ?? null, filters }
    resume.value = normalizeSelectedResume(settings.selected_resume_url)
    return { ...filters }
  }

  /** Fills in a new radar, unless the user was quicker. */
  async function fill(): Promise<void> {
    const before = serializeFilters(draft.filters)
    const settings = await readable(settingsQuery.refresh())
    if (!settings || !isShown()) return
    const filters = take(settings)
    if (serializeFilters(draft.filters) !== before) return
    draft.filters = filters
    onFilled(filters)
  }

  async function copy(): Promise<void> {
    if (copying.value) return
    copying.value = true
    copied.value = null
    const settings = await readable(settingsQuery.refresh())
    if (!isShown()) return
    const outcome = settings ? replace(take(settings)) : 'error'
    copied.value = { outcome, filters: serializeFilters(draft.filters) }
    copying.value = false
  }

  function replace(filters: RadarFilters): Outcome {
    if (radar && !isOwnAccount()) return 'other_account'
    const isSame = serializeFilters(draft.filters) === serializeFilters(filters)
    draft.filters = filters
    if (isEmptyFilters(filters)) return isSame ? 'unset' : 'cleared'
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
  async function compare(): Promise<void> {
    if (!radar || account.value) return
    const settings = await readable(settingsQuery.ensure())
    if (settings) take(settings)
  }

  const differs = computed(
    () =>
      radar !== null &&
      account.value !== null &&
      isOwnAccount() &&
      launchFiltersDiverged(draft.filters, account.value.filters, {
        // Only radars that apply have a threshold.
        ignore: draft.mode === 'apply' ? [] : ['min_match_score'],
      }),
  )

  return reactive({
    resume,
    fill,
    copy,
    copying,
    note,
    compare,
    differs,
    forgetNote: () => (copied.value = null),
  })
}
