import { computed, reactive, ref } from 'vue'
import type { FiltersPayload } from '@shared/api'
import type { ApplySettingsController } from '@shared/components/applySettings/useApplySettingsController'
import { serializeSettings, useDirtyTracker } from '@shared/composables/useDirtyTracker'
import { useFlash } from '@shared/composables/useFlash'
import { useLatest } from '@shared/composables/useLatest'
import { t } from '@shared/i18n'
import {
  type AccountFilters,
  type ApplyForm,
  filtersPayload,
  readApplyForm,
} from '@shared/lib/accountFilters'
import { failureText } from '@shared/lib/failureText'
import { fixedLetterEmptyError } from '@shared/lib/letterMode'
import { HhAccountChanged } from '@shared/lib/requireHhAccount'
import { saveSettings, SettingsNotSaved, settingsToSave } from '@shared/lib/saveSettings'
import { editsOf, withUnknown } from '@shared/lib/userEdits'
import type { LaunchState } from './launchState'

const SAVED_MS = 2500

interface Options {
  page: LaunchState
  controller: ApplySettingsController
  filters: () => AccountFilters
  isReady: () => boolean
  /** The id of the HH account to which the displayed settings belong. */
  account: () => number | null
  /** Called when filters or a cover letter have been saved. */
  onSaved: () => void
}

type Saved = FiltersPayload & { selected_resume_url: string }

/**
 * Saves the filters, the cover letter, the resume, and the user's instructions for AI replies in chats. The other
 * settings are saved as soon as they change. `save` saves everything, `storeForRun` only what a run needs.
 */
export function useSettingsSave({ page, controller, filters, isReady, account, onSaved }: Options) {
  const { state, letter, replies } = controller
  const latest = useLatest(() => page.generation)
  const storing = ref(false)
  const saving = computed(() => storing.value || replies.promptSaving)
  const error = ref('')
  const saved = useFlash(SAVED_MS, () => dirty.value)
  /** The latest save. The next one waits for it, so that the latest values reach the server last. */
  let former: Promise<unknown> = Promise.resolve()

  /**
   * Returns an error message if the user wants to send their own cover letter but hasn't written it; empty otherwise.
   */
  const letterProblem = () =>
    fixedLetterEmptyError({
      use_cover_letter: state.coverLetterMode === 'fixed',
      fixed_cover_letter: state.fixedCoverLetter,
    }) ?? ''
  const payload = () =>
    filtersPayload(filters(), { mode: state.coverLetterMode, text: state.fixedCoverLetter })

  const tracker = useDirtyTracker(values)

  function values(): Saved {
    const now = { ...payload(), selected_resume_url: state.selectedResume ?? '' }
    const before: Saved | undefined = tracker.saved()
    // Choosing "own letter" without writing one doesn't count as a change yet.
    if (!before || before.fixed_cover_letter || !letterProblem()) return now
    return { ...now, use_cover_letter: before.use_cover_letter }
  }
  const dirty = computed(() => isReady() && (tracker.dirty.value || replies.promptDirty))

  /** Without the values that the user has left alone: they may have been changed elsewhere. */
  function edits(): Partial<Saved> {
    const before = tracker.saved()
    return before ? settingsToSave(before, values()) : {}
  }

  /** Saves even if the user leaves the page. Rejects if the server doesn't have the values afterwards. */
  async function store(patch: Partial<Saved>): Promise<void> {
    const isCurrent = latest.capture()
    const edited = tracker.dirty.value ? editsOf(tracker.saved() ?? {}, patch) : null
    const keep = (held: Partial<Saved>) => {
      if (isCurrent()) tracker.amend((before) => ({ ...before, ...held }))
    }
    const shown = account()
    const save = former.then(() => saveSettings(patch, shown))
    const end = (former = save.catch(() => {}))
    storing.value = true
    try {
      await save
      keep(patch)
      if (edited) onSaved()
    } catch (failure) {
      // What was sent without being an edit is as it was.
      if (edited && failure instanceof SettingsNotSaved) keep(failure.heldOf(edited))
      throw failure
    } finally {
      if (former === end) storing.value = false
    }
  }

  /** Saves the resume and, after edits, all that the user has seen and confirmed for the run. */
  const storeForRun = () =>
    store({
      ...(tracker.dirty.value && payload()),
      ...(state.selectedResume && { selected_resume_url: state.selectedResume }),
    })

  /**
   * Saves everything and returns true if nothing unsaved is left. If it returns false and `error` is empty, the letter
   * is missing, the user has changed something during the save, or another HH account has become active and the page
   * reloads.
   */
  async function save(): Promise<boolean> {
    if (saving.value) return false
    if (!isReady()) {
      error.value = 'Сначала повторно загрузите сохранённые настройки откликов'
      return false
    }
    if (!dirty.value) return true
    error.value = ''
    const problem = letterProblem()
    if (problem) {
      letter.refuse(problem)
      return false
    }
    const isCurrent = latest.capture()
    const saves = await Promise.allSettled([
      tracker.dirty.value && store(edits()),
      replies.promptDirty && replies.storePrompt(),
    ])
    if (!isCurrent()) return false
    const failed = saves.find((each) => each.status === 'rejected')
    // If the HH account has changed, the page reloads and tells the user.
    if (failed && !(failed.reason instanceof HhAccountChanged))
      error.value = failureText(failed.reason, t('Ошибка сохранения фильтров'))
    return !failed && !dirty.value
  }

  /**
   * Call it for every click and input event around the settings, in the capture phase, so that it runs before a control
   * changes its value. Only changes after that count as the user's.
   */
  function markTouched(): void {
    if (isReady()) tracker.markTouched()
  }

  /**
   * Sets the resume without marking it as an unsaved change. For a resume that was chosen for the next run only, or by
   * the program because it is the only one.
   */
  function takeResume(url: string | null): void {
    tracker.amend((before) => ({ ...before, selected_resume_url: url ?? '' }))
    state.selectedResume = url
  }

  /** Returns the settings from before the user's edits, in the form in which the page holds them. */
  function savedForm(): ApplyForm {
    const before = tracker.saved() ?? values()
    return withUnknown(readApplyForm({ ...before, filters: before }), before)
  }

  /** True also while the user has chosen a letter of their own and not written it, which isn't `dirty`. */
  const edited = computed(
    () => dirty.value || (isReady() && savedForm().coverLetterMode !== state.coverLetterMode),
  )

  /** Returns the cover letter that the user has typed but not saved; empty if there is none. */
  function typedLetter(): string {
    const before = tracker.saved()
    const { coverLetterMode: mode, fixedCoverLetter: text } = state
    return before && mode === 'fixed' && text.trim() && text !== before.fixed_cover_letter ? text : ''
  }

  /**
   * Returns whether there are unsaved changes that make no sense for another HH account, such as filters. A typed
   * letter does.
   */
  function hasAccountEdits(): boolean {
    const before = tracker.saved()
    if (!before || !dirty.value) return false
    const { use_cover_letter, fixed_cover_letter } = typedLetter() ? before : values()
    return (
      serializeSettings({ ...values(), use_cover_letter, fixed_cover_letter }) !== serializeSettings(before)
    )
  }

  return reactive({
    dirty,
    /** Some of the values that a run uses are unsaved: `storeForRun` saves them all. */
    runDirty: tracker.dirty,
    edited,
    saving,
    /** True for a moment after a save. */
    saved: saved.on,
    showSaved: saved.start,
    error,
    /** Returns the filters and the letter in the form that the server expects. */
    payload,
    letterProblem,
    typedLetter,
    savedForm,
    hasAccountEdits,
    markTouched,
    takeResume,
    /** Makes the current values count as saved. */
    forgetEdits: tracker.reset,
    storeForRun,
    save,
  })
}
