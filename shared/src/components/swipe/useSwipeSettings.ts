import { computed, onMounted, reactive, readonly, ref, shallowRef } from 'vue'
import type { FiltersPayload, UserSettings } from '@shared/api'
import { useOwnLetter } from '@shared/components/coverLetter/useOwnLetter'
import { serializeSettings, useDirtyTracker } from '@shared/composables/useDirtyTracker'
import { useFlash } from '@shared/composables/useFlash'
import { useHhSwitch } from '@shared/composables/useHhSwitch'
import { useLoad } from '@shared/composables/useLoad'
import { DEFAULT_SEARCH_MODE } from '@shared/constants/searchModes'
import { t } from '@shared/i18n'
import { type ApplyForm, filtersPayload, freshFilters, readApplyForm } from '@shared/lib/accountFilters'
import { failureText } from '@shared/lib/failureText'
import { RUSSIA_AREA_CODE } from '@shared/lib/launchFiltersDivergence'
import { HhAccountChanged } from '@shared/lib/requireHhAccount'
import { saveSettings, SettingsNotSaved, settingsToSave } from '@shared/lib/saveSettings'
import { dashboardQuery, settingsQuery } from '@shared/lib/serverQueries'
import { withUnknown } from '@shared/lib/userEdits'
import { plainCopy } from '@shared/utils/plainCopy'

const SAVED_MS = 3500

/** The filters that this form saves, besides the letter and the resume. The server keeps the others as they are. */
const FILTERS = [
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
] as const satisfies readonly (keyof FiltersPayload)[]
const LETTER = ['use_cover_letter', 'fixed_cover_letter'] as const satisfies readonly (keyof FiltersPayload)[]

/** The settings that are saved on the server, as far as is known. */
interface HeldSettings {
  /** The id of the HH account to which the filters and the resume belong; undefined if the server hasn't said. */
  account: number | null | undefined
  form: ApplyForm
}

/** Returns the form's values in the form that the server expects. */
function payloadOf<K extends keyof FiltersPayload>(form: ApplyForm, keys: readonly K[]) {
  const all = filtersPayload(form.filters, { mode: form.coverLetterMode, text: form.fixedCoverLetter })
  return Object.fromEntries(keys.map((key) => [key, all[key]])) as Pick<FiltersPayload, K>
}

const switchedText = () => t('Теперь активен другой аккаунт HH, и здесь его настройки.')
const switchedWithEdits = () =>
  t(
    'Аккаунт HH сменился в другом окне — загрузили настройки откликов этого аккаунта. Несохранённые правки прежнего аккаунта не применены.',
  )

/**
 * The saved settings, which the server uses to search and to apply. The page can't search, apply or save before they
 * have loaded, because that would overwrite them with defaults.
 */
export function useSwipeSettings() {
  const form = reactive<ApplyForm>({
    filters: freshFilters(),
    selectedResume: null,
    coverLetterMode: 'ai',
    fixedCoverLetter: '',
  })
  const held = shallowRef<HeldSettings | null>(null)
  const stored = useLoad(
    () => settingsQuery.ensure(),
    () => 'failed',
    { onAnswer: show },
  )
  const settingsHydrationState = computed(() => {
    if (stored.error) return 'error'
    return stored.loading ? 'loading' : 'ready'
  })
  const ready = computed(() => settingsHydrationState.value === 'ready')
  const dashboard = useLoad(
    () => dashboardQuery.ensure(),
    () => 'failed',
    { perHhAccount: true },
  )
  onMounted(() => {
    void stored.load()
    void dashboard.load()
  })

  const savingFilters = ref(false)
  let lastSave = Promise.resolve(true)
  const filtersError = ref('')
  /** Tells the user that another HH account has become active and that the form shows its settings now. */
  const accountNote = ref('')
  const saved = useFlash(SAVED_MS, () => dirty.value)
  const letter = useOwnLetter({
    get: () => form.fixedCoverLetter,
    set: (text) => (form.fixedCoverLetter = text),
    isUsed: () => form.coverLetterMode === 'fixed',
  })

  function buildSettingsPayload() {
    const body = payloadOf(form, [...FILTERS, ...LETTER])
    return form.selectedResume ? { ...body, selected_resume_url: form.selectedResume } : body
  }
  const tracker = useDirtyTracker(buildSettingsPayload)
  const { dirty } = tracker
  /** True also while the user has chosen a letter of their own and not written it, which isn't `dirty`. */
  const edited = computed(
    () => dirty.value || (held.value !== null && held.value.form.coverLetterMode !== form.coverLetterMode),
  )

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

  /**
   * Shows the settings that have loaded. If the user has unsaved changes, the form stays as it is, unless another HH
   * account has become active: then only a letter that they have typed is kept, because the filters were meant for the
   * old account.
   */
  function show(settings: UserSettings): void {
    const account = settings.hh_session_id
    const isSwitch = held.value !== null && held.value.account !== account
    const hadEdits = dirty.value
    if (hadEdits && !isSwitch) return
    const { coverLetterMode, fixedCoverLetter } = form
    const hadOwnLetter = hadEdits && !isLetterHeld()
    held.value = { account, form: readApplyForm(settings) }
    showHeld()
    filtersError.value = ''
    if (hadOwnLetter) edit({ coverLetterMode, fixedCoverLetter })
    if (isSwitch) accountNote.value = hadEdits ? switchedWithEdits() : switchedText()
  }

  function isLetterHeld(): boolean {
    const before = held.value && payloadOf(held.value.form, LETTER)
    return serializeSettings(before) === serializeSettings(payloadOf(form, LETTER))
  }

  function showHeld(): void {
    if (held.value) Object.assign(form, plainCopy(held.value.form))
    tracker.reset()
  }

  /** Changes the form as if the user had done it. */
  function edit(changes: Partial<ApplyForm>): void {
    tracker.markTouched()
    Object.assign(form, changes)
  }

  /**
   * Call it for every click and input event around the form, in the capture phase, so that it runs before a control
   * changes its value. Only changes after that count as the user's.
   */
  function markFiltersTouchedIfReady(): void {
    if (ready.value) tracker.markTouched()
  }

  // The old settings stay visible until the new ones have loaded, so that a user who is typing isn't interrupted.
  useHhSwitch(() => stored.refresh({ tellFailure: true }))

  /** Saves the form. Resolves to true if the server then has what the form shows. */
  function saveFilters(): Promise<boolean> {
    if (!savingFilters.value) lastSave = send()
    return lastSave
  }

  async function send(): Promise<boolean> {
    if (!dirty.value) return true
    savingFilters.value = true
    filtersError.value = ''
    accountNote.value = ''
    const sent = buildSettingsPayload()
    const { account } = held.value ?? {}
    const sentForm = plainCopy(form)
    try {
      // Only the edits: the rest may have been changed elsewhere.
      await saveSettings(settingsToSave(tracker.saved() ?? {}, sent), account)
      // The form may show another account's settings by now.
      if (held.value?.account !== account) return false
      tracker.commit(sent)
      held.value = { account, form: sentForm }
      if (dirty.value) return false
      saved.start()
      return true
    } catch (failure) {
      // The server has taken the other edits: undoing one of them is an edit, too.
      if (failure instanceof SettingsNotSaved && held.value?.account === account) {
        tracker.amend((before) => ({ ...before, ...failure.heldOf(sent) }))
      }
      // If the HH account has changed, `show` tells the user.
      if (!(failure instanceof HhAccountChanged))
        filtersError.value = failureText(failure, t('Ошибка сохранения фильтров'))
      return false
    } finally {
      savingFilters.value = false
    }
  }

  /**
   * Drops unsaved changes. A save that failed may have changed some of the settings on the server, so they are loaded
   * again after one.
   */
  function discard(): void {
    const isUnsure = filtersError.value !== ''
    filtersError.value = ''
    showHeld()
    if (isUnsure) void stored.refresh({ tellFailure: true })
  }

  /** Call it when the sheet opens or closes. Stops a cover letter that the AI is still writing. */
  function startAfresh(): void {
    letter.cancel()
    accountNote.value = ''
  }

  /** Call it when the sheet closes. Without a letter of the user's own, the server has the AI write them. */
  function dropEmptyLetter(): void {
    for (const shown of [held.value?.form, form])
      if (shown?.coverLetterMode === 'fixed' && !shown.fixedCoverLetter) shown.coverLetterMode = 'ai'
  }

  return reactive({
    settingsHydrationState,
    ready,
    form,
    account: computed(() => held.value?.account),
    /**
     * The filters that the server uses for its search, as one text that can be compared. Empty until they are known.
     */
    searchFilters: computed(() => (held.value ? serializeSettings(payloadOf(held.value.form, FILTERS)) : '')),
    /** The active HH account: null if there is none, undefined until it is known. */
    hhSession: computed(() => dashboard.data?.hh_session),
    dirty,
    edited,
    /** Returns the form as it was before the user's edits. */
    savedForm: () => (held.value ? withUnknown(held.value.form, tracker.saved()) : undefined),
    savingFilters: readonly(savingFilters),
    /** True for a moment after a save. */
    filtersSaved: saved.on,
    filtersError: readonly(filtersError),
    accountNote: readonly(accountNote),
    letter,
    activeFilterCount,
    retrySettingsHydration: stored.load,
    markFiltersTouchedIfReady,
    edit,
    saveFilters,
    discard,
    startAfresh,
    dropEmptyLetter,
  })
}

export type SwipeSettings = ReturnType<typeof useSwipeSettings>
