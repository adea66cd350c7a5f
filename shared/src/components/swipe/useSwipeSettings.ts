import { computed, onScopeDispose, reactive, readonly, ref, shallowRef } from 'vue'
import type { DashboardSummary, FiltersPayload, UserSettings } from '@shared/api'
import { useOwnLetter } from '@shared/components/coverLetter/useOwnLetter'
import { useDirtyTracker } from '@shared/composables/useDirtyTracker'
import { useFlash } from '@shared/composables/useFlash'
import { useLatest } from '@shared/composables/useLatest'
import { DEFAULT_SEARCH_MODE } from '@shared/constants/searchModes'
import { t } from '@shared/i18n'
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
import { HhAccountChanged } from '@shared/lib/requireHhAccount'
import { normalizeSelectedResume } from '@shared/lib/resumeSelection'
import { saveSettings } from '@shared/lib/saveSettings'
import { dashboardQuery, settingsQuery } from '@shared/lib/serverQueries'
import { onServerStateEvent } from '@shared/lib/serverStateBus'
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

  const hhSession = shallowRef<DashboardSummary['hh_session']>(null)
  /** The HH account that the settings belong to, if the server has named it. */
  let accountId: number | null = null

  const savingFilters = ref(false)
  const filtersError = ref('')
  /** Another HH account has become active, and the form shows its settings. */
  const switched = ref(false)
  const saved = useFlash(SAVED_MS)
  const letter = useOwnLetter({
    get: () => form.fixedCoverLetter,
    set: (text) => (form.fixedCoverLetter = text),
    isUsed: () => form.coverLetterMode === 'fixed',
  })
  const reads = useLatest()

  function buildSettingsPayload() {
    const all = filtersPayload(form.filters, { mode: form.coverLetterMode, text: form.fixedCoverLetter })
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
    const stored = readCoverLetter(settings)
    accountId = settings.hh_session_id ?? null
    formSnapshot = {
      // The answer is shared by the whole window, and the form edits its filters in place.
      filters: readFilters(plainCopy(settings.filters)),
      selectedResume: normalizeSelectedResume(settings.selected_resume_url),
      coverLetterMode: stored.mode,
      fixedCoverLetter: stored.text,
    }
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
      if (!isCurrent()) return
      // Whoever has begun to change something goes on from what is shown.
      if (!dirty.value) hydrateAuthoritativeSettings(settings)
      settingsHydrationState.value = 'ready'
    } catch {
      if (isCurrent()) settingsHydrationState.value = 'error'
    }
  }

  async function loadSettings(): Promise<void> {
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

  /** Another HH account is active: the form shows its filters and resume. A letter that the user has typed stays. */
  async function followAccount(): Promise<void> {
    const { coverLetterMode, fixedCoverLetter } = form
    const hasOwnEdits = dirty.value
    const hasOwnLetter = hasOwnEdits && fixedCoverLetter !== formSnapshot?.fixedCoverLetter
    tracker.reset()
    await loadSettings()
    if (!ready.value) return
    if (hasOwnLetter) {
      tracker.markTouched()
      Object.assign(form, { coverLetterMode, fixedCoverLetter })
    }
    switched.value = hasOwnEdits
  }
  onScopeDispose(
    onServerStateEvent((event) => {
      if (event === 'hh-session-switched') void followAccount()
    }),
  )

  /** Returns true when the server holds what is shown. */
  async function saveFilters(): Promise<boolean> {
    if (savingFilters.value) return false
    if (!dirty.value) return true
    savingFilters.value = true
    filtersError.value = ''
    switched.value = false
    const sent = buildSettingsPayload()
    const sentForm = plainCopy(form)
    try {
      await saveSettings(sent, accountId)
      tracker.commit(sent)
      formSnapshot = sentForm
      if (dirty.value) return false
      saved.start()
      return true
    } catch (failure) {
      // The form shows the new account's settings, and says so.
      if (failure instanceof HhAccountChanged) switched.value = true
      else filtersError.value = failureText(failure, t('Ошибка сохранения фильтров'))
      return false
    } finally {
      savingFilters.value = false
    }
  }

  /** Back to what the server holds, of which a failed save may have changed a part. */
  function discard(): void {
    const isUnsure = filtersError.value !== ''
    filtersError.value = ''
    restoreFormSnapshot()
    if (isUnsure) void readSettings()
  }

  /** A letter that is still being written is none for a closed sheet. */
  function endEditing(): void {
    letter.cancel()
    switched.value = false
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
    letter,
    activeFilterCount,
    loadSettings,
    retrySettingsHydration,
    markFiltersTouchedIfReady,
    saveFilters,
    discard,
    endEditing,
  })
}

export type SwipeSettings = ReturnType<typeof useSwipeSettings>
