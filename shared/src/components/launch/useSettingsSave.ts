import { computed, reactive, ref } from 'vue'
import type { FiltersPayload, SettingsPatch } from '@shared/api'
import type { ApplySettingsController } from '@shared/components/applySettings/useApplySettingsController'
import { serializeSettings, useDirtyTracker } from '@shared/composables/useDirtyTracker'
import { useFlash } from '@shared/composables/useFlash'
import { useLatest } from '@shared/composables/useLatest'
import { t } from '@shared/i18n'
import { type AccountFilters, filtersPayload } from '@shared/lib/accountFilters'
import { failureText } from '@shared/lib/failureText'
import { fixedLetterEmptyError } from '@shared/lib/letterMode'
import { HhAccountChanged } from '@shared/lib/requireHhAccount'
import { saveSettings, SettingsNotSaved } from '@shared/lib/saveSettings'
import type { LaunchState } from './launchState'

const SAVED_MS = 2500

interface Options {
  page: LaunchState
  controller: ApplySettingsController
  filters: () => AccountFilters
  isReady: () => boolean
  /** The HH account whose settings are shown. */
  account: () => number | null
  /** Filters or a letter were saved. */
  onSaved: () => void
}

type Saved = FiltersPayload & { selected_resume_url: string }

/**
 * Saves what doesn't save itself: the filters, the cover letter, the resume, and the wishes for chat replies. The button
 * of the settings saves them all; a start saves what the run needs.
 */
export function useSettingsSave({ page, controller, filters, isReady, account, onSaved }: Options) {
  const { state, letter, replies } = controller
  const latest = useLatest(() => page.generation)
  const storing = ref(false)
  const saving = computed(() => storing.value || replies.promptSaving)
  const error = ref('')
  const saved = useFlash(SAVED_MS)
  /** Saves run one after another, so that the latest values arrive last. */
  let former: Promise<unknown> = Promise.resolve()

  /** Says that the user has chosen a letter of their own and not written it; empty otherwise. */
  const letterProblem = () =>
    fixedLetterEmptyError({
      use_cover_letter: state.coverLetterMode === 'fixed',
      fixed_cover_letter: state.fixedCoverLetter,
    }) ?? ''
  const payload = () =>
    filtersPayload(filters(), { mode: state.coverLetterMode, text: state.fixedCoverLetter })

  const tracker = useDirtyTracker(edited)

  function edited(): Saved {
    const now = { ...payload(), selected_resume_url: state.selectedResume ?? '' }
    const before: Saved | undefined = tracker.saved()
    // Whoever has only chosen to write a letter has nothing to lose yet.
    if (!before || before.fixed_cover_letter || !letterProblem()) return now
    return { ...now, use_cover_letter: before.use_cover_letter }
  }
  const dirty = computed(() => isReady() && (tracker.dirty.value || replies.promptDirty))

  /**
   * Saves the edits of the filters and the letter, and the resume. Rejects unless the server holds them. Goes on when the
   * user leaves the page.
   */
  async function store(): Promise<void> {
    const isCurrent = latest.capture()
    const edited = tracker.dirty.value
    const patch: SettingsPatch = {
      ...(edited && payload()),
      ...(state.selectedResume && { selected_resume_url: state.selectedResume }),
    }
    const keep = (isHeld: (key: string) => boolean) => {
      const held = Object.entries(patch).filter(([key]) => isHeld(key))
      if (isCurrent()) tracker.amend((before) => ({ ...before, ...Object.fromEntries(held) }))
    }
    const shown = account()
    const save = former.then(() => saveSettings(patch, shown))
    const end = (former = save.catch(() => {}))
    storing.value = true
    try {
      await save
      keep(() => true)
      if (edited) onSaved()
    } catch (failure) {
      if (failure instanceof SettingsNotSaved) keep((key) => !failure.unsaved.has(key as keyof SettingsPatch))
      throw failure
    } finally {
      if (former === end) storing.value = false
    }
  }

  /**
   * Saves everything. Returns true when the server holds what is shown. After false without an `error`, a letter is
   * missing, something was changed during the save, or the account has changed and the page loads anew.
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
      tracker.dirty.value && store(),
      replies.promptDirty && replies.storePrompt(),
    ])
    if (!isCurrent()) return false
    const failed = saves.find((each) => each.status === 'rejected')
    // After a change of the account the page loads anew, and says why.
    if (failed && !(failed.reason instanceof HhAccountChanged))
      error.value = failureText(failed.reason, t('Ошибка сохранения фильтров'))
    return !failed && !dirty.value
  }

  /** Call it for every click and input event around the settings, in the capture phase: before a control changes one. */
  function markTouched(): void {
    if (isReady()) tracker.markTouched()
  }

  /** Takes a resume that was chosen for the next run, or by a picker itself: that is no edit of the settings. */
  function takeResume(url: string | null): void {
    tracker.amend((before) => ({ ...before, selected_resume_url: url ?? '' }))
    state.selectedResume = url
  }

  /** The letter that the user has typed and not saved. */
  function typedLetter(): string {
    const before = tracker.saved()
    const { coverLetterMode: mode, fixedCoverLetter: text } = state
    return before && mode === 'fixed' && text.trim() && text !== before.fixed_cover_letter ? text : ''
  }

  /** Whether there are unsaved edits that another HH account has no use for. Texts are of use to any. */
  function hasAccountEdits(): boolean {
    const before = tracker.saved()
    if (!before || !dirty.value) return false
    const { use_cover_letter, fixed_cover_letter } = typedLetter() ? before : edited()
    return (
      serializeSettings({ ...edited(), use_cover_letter, fixed_cover_letter }) !== serializeSettings(before)
    )
  }

  return reactive({
    dirty,
    saving,
    /** For a moment after a save. */
    saved: saved.on,
    showSaved: saved.start,
    error,
    /** The filters and the letter, as a save sends them. */
    payload,
    letterProblem,
    typedLetter,
    hasAccountEdits,
    markTouched,
    takeResume,
    /** What is shown now counts as unchanged, until the next touch. */
    forgetEdits: tracker.reset,
    store,
    save,
  })
}
