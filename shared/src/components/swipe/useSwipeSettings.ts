import { computed, reactive, readonly, ref, shallowRef } from 'vue'
import { api, type DashboardSummary, type FiltersPayload, type UserSettings } from '@shared/api'
import { useDirtyTracker } from '@shared/composables/useDirtyTracker'
import { useFlash } from '@shared/composables/useFlash'
import { useLatest } from '@shared/composables/useLatest'
import { DEFAULT_SEARCH_MODE } from '@shared/constants/searchModes'
import { t } from '@shared/i18n'
import { accepted } from '@shared/lib/accepted'
import {
  type AccountFilters,
  type CoverLetterMode,
  filtersPayload,
  freshFilters,
  readCoverLetter,
  readFilters,
} from '@shared/lib/accountFilters'
import { failureText } from '@shared/lib/failureText'
import { RUSSIA_AREA_CODE } from '@shared/lib/launchFiltersDivergence'
import { normalizeSelectedResume } from '@shared/lib/resumeSelection'
import { dashboardQuery, settingsQuery } from '@shared/lib/serverQueries'
import { notifyServerStateEvent } from '@shared/lib/serverStateBus'
import { extractFiltersSaveError, extractSaveError } from '@shared/lib/settingsSave'
import { plainCopy } from '@shared/utils/plainCopy'

const SAVED_MS = 3500

/** The keys that the sheet saves. The server keeps the others as they are. */
const SAVED_KEYS = [
  'salary_min',
  'salary_max',
  'exclude_keywords',
  'remote_only',
  'area_codes',
  'schedule_types',
  'work_format',
  'work_schedule_by_days',
  'experience',
  'search_mode',
  'only_with_salary',
  'use_cover_letter',
  'fixed_cover_letter',
] as const satisfies readonly (keyof FiltersPayload)[]

interface SettingsForm {
  filters: AccountFilters
  /** The address of the chosen resume; null for the account's first one. */
  selectedResume: string | null
  coverLetterMode: CoverLetterMode
  fixedCoverLetter: string
}

/**
 * The saved settings that the server searches and applies with. Until they are read, the page doesn't search, apply or
 * save: it would overwrite them with defaults.
 */
export function useSwipeSettings() {
  const settingsHydrationState = ref<'loading' | 'ready' | 'error'>('loading')
  const ready = computed(() => settingsHydrationState.value === 'ready')
  const form = reactive<SettingsForm>({
    filters: freshFilters(),
    selectedResume: null,
    coverLetterMode: 'ai',
    fixedCoverLetter: '',
  })
  /** The form as the server holds it. */
  let formSnapshot: SettingsForm | null = null
  /** A save has failed: the server may hold a part of it. */
  let isSnapshotUnsure = false

  const hhSession = shallowRef<DashboardSummary['hh_session']>(null)
  /** The HH account that the settings belong to, if the server has named it. */
  let accountId: number | null = null

  const savingFilters = ref(false)
  const filtersError = ref('')
  /** Another HH account has become active, and the form shows its settings. */
  const switched = ref(false)
  const saved = useFlash(SAVED_MS)
  const generatingFixed = ref(false)
  const fixedLetterError = ref('')
  const letters = useLatest()
  const reads = useLatest()

  function buildSettingsPayload() {
    const letter = { mode: form.coverLetterMode, text: form.fixedCoverLetter }
    const all = filtersPayload(form.filters, letter)
    const body = Object.fromEntries(SAVED_KEYS.map((key) => [key, all[key]])) as Pick<
      FiltersPayload,
      (typeof SAVED_KEYS)[number]
    >
    return form.selectedResume ? { ...body, selected_resume_url: form.selectedResume } : body
  }
  const tracker = useDirtyTracker(buildSettingsPayload)
  const { dirty } = tracker

  const activeFilterCount = computed(() => {
    const { filters } = form
    return [
      (filters.search_mode || DEFAULT_SEARCH_MODE) !== DEFAULT_SEARCH_MODE,
      filters.salary_min || filters.salary_max,
      filters.area_codes && filters.area_codes !== RUSSIA_AREA_CODE,
      filters.only_with_salary,
      filters.work_format,
      filters.work_schedule_by_days,
      filters.experience,
      filters.exclude_keywords,
    ].filter(Boolean).length
  })

  function hydrateAuthoritativeSettings(settings: UserSettings): void {
    // Default values in their place would replace the saved filters with the next change.
    if (!settings.filters) throw new Error('settings without filters')
    const letter = readCoverLetter(settings)
    accountId = settings.hh_session_id ?? null
    formSnapshot = {
      // The answer is shared by the whole window, and the form edits its filters in place.
      filters: readFilters(plainCopy(settings.filters)),
      selectedResume: normalizeSelectedResume(settings.selected_resume_url),
      coverLetterMode: letter.mode,
      fixedCoverLetter: letter.text,
    }
    isSnapshotUnsure = false
    restoreFormSnapshot()
    filtersError.value = ''
  }

  function restoreFormSnapshot(): void {
    if (formSnapshot) Object.assign(form, plainCopy(formSnapshot))
    tracker.reset()
  }

  async function readSettings(answer = settingsQuery.ensure()): Promise<void> {
    const isCurrent = reads.begin()
    try {
      const settings = await answer
      // Whoever has begun to change something goes on from what is shown.
      if (!isCurrent() || dirty.value) return
      hydrateAuthoritativeSettings(settings)
      settingsHydrationState.value = 'ready'
    } catch {
      if (isCurrent()) settingsHydrationState.value = 'error'
    }
  }

  async function loadSettings(): Promise<void> {
    settingsHydrationState.value = 'loading'
    const dashboard = dashboardQuery.ensure().catch(() => null)
    await readSettings()
    hhSession.value = (await dashboard)?.hh_session ?? null
  }

  async function retrySettingsHydration(): Promise<void> {
    if (settingsHydrationState.value === 'loading') return
    settingsHydrationState.value = 'loading'
    await readSettings(settingsQuery.refresh())
  }

  /** Call it for every click and input around the form, in the capture phase: before a control changes a value. */
  function markFiltersTouchedIfReady(): void {
    if (ready.value) tracker.markTouched()
  }

  /** Asks the server whether the account is still the one whose settings are shown. If not, it shows the new one's. */
  async function accountHolds(): Promise<boolean> {
    const expected = accountId ?? hhSession.value?.id
    const { hh_session: session } = await dashboardQuery.refresh()
    hhSession.value = session ?? null
    if (session?.id === expected) return true
    notifyServerStateEvent('hh-session-switched')
    tracker.reset()
    await readSettings()
    switched.value = true
    return false
  }

  /** Returns true when the server holds what is shown. */
  async function saveFilters(): Promise<boolean> {
    if (savingFilters.value) return false
    if (!dirty.value) return true
    savingFilters.value = true
    filtersError.value = ''
    switched.value = false
    try {
      if (!(await accountHolds())) return false
      const sent = buildSettingsPayload()
      const sentForm = plainCopy(form)
      isSnapshotUnsure = true
      const answer = await api.updateSettings(sent)
      const refusal = extractFiltersSaveError(answer) ?? extractSaveError(answer)
      if (refusal) throw new Error(refusal)
      tracker.commit(sent)
      formSnapshot = sentForm
      isSnapshotUnsure = false
      if (dirty.value) return false
      saved.start()
      return true
    } catch (failure) {
      filtersError.value = failureText(failure, t('Ошибка сохранения фильтров'))
      return false
    } finally {
      savingFilters.value = false
    }
  }

  /** Back to what the server holds. */
  function discard(): void {
    filtersError.value = ''
    restoreFormSnapshot()
    if (isSnapshotUnsure) void readSettings()
  }

  /** A letter that is still being written is none for a closed sheet. */
  function endEditing(): void {
    letters.cancel()
    generatingFixed.value = false
    fixedLetterError.value = ''
    switched.value = false
  }

  function setCoverLetterMode(mode: CoverLetterMode): void {
    if (mode !== form.coverLetterMode) fixedLetterError.value = ''
    form.coverLetterMode = mode
  }

  /** Has the AI write the user's own letter from their resume, which takes up to two minutes. */
  async function generateFixedLetter(): Promise<void> {
    if (generatingFixed.value) return
    const isCurrent = letters.begin()
    const before = form.fixedCoverLetter
    const fallback = t('Ошибка генерации')
    generatingFixed.value = true
    fixedLetterError.value = ''
    try {
      const { letter } = await accepted(api.generateFixedCoverLetter(), fallback)
      if (!isCurrent()) return
      if (!letter) throw new Error(fallback)
      if (form.fixedCoverLetter === before) form.fixedCoverLetter = letter
      else fixedLetterError.value = t('Пока письмо писалось, текст изменился — оставили твой вариант.')
    } catch (failure) {
      if (isCurrent()) fixedLetterError.value = failureText(failure, fallback)
    } finally {
      if (isCurrent()) generatingFixed.value = false
    }
  }

  return reactive({
    settingsHydrationState: readonly(settingsHydrationState),
    ready,
    form,
    hhSession,
    dirty,
    savingFilters: readonly(savingFilters),
    /** For a moment after a save. */
    filtersSaved: saved.on,
    filtersError: readonly(filtersError),
    switched: readonly(switched),
    generatingFixed: readonly(generatingFixed),
    fixedLetterError: readonly(fixedLetterError),
    activeFilterCount,
    loadSettings,
    retrySettingsHydration,
    markFiltersTouchedIfReady,
    saveFilters,
    discard,
    endEditing,
    setCoverLetterMode,
    generateFixedLetter,
  })
}

export type SwipeSettings = ReturnType<typeof useSwipeSettings>
