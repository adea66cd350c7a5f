import { reactive, readonly, ref } from 'vue'
import type { FiltersPayload } from '@shared/api'
import { useDirtyTracker } from '@shared/composables/useDirtyTracker'
import { useFlash } from '@shared/composables/useFlash'
import { t } from '@shared/i18n'
import { failureText } from '@shared/lib/failureText'
import { fixedLetterEmptyError } from '@shared/lib/letterMode'
import { HhAccountChanged } from '@shared/lib/requireHhAccount'
import { saveSettings } from '@shared/lib/saveSettings'

const SAVED_MS = 2500

interface Options {
  payload: () => FiltersPayload
  /** The user has chosen a letter of their own, whose text must not be empty. */
  hasOwnLetter: () => boolean
  isReady: () => boolean
  /** The HH account whose filters are shown. */
  account: () => number | null
  onSaved: () => void
}

/** Saves the filters and the cover letter: by the button of the settings, and before every start. */
export function useFiltersSave({ payload, hasOwnLetter, isReady, account, onSaved }: Options) {
  const tracker = useDirtyTracker(payload)
  const { dirty } = tracker
  const saving = ref(false)
  const error = ref('')
  const saved = useFlash(SAVED_MS)

  /**
   * Returns true when the server holds what is shown. After false without an `error`, something was changed during the
   * save, or the account has changed and the page loads anew.
   */
  async function save(): Promise<boolean> {
    if (saving.value) return false
    if (!isReady()) {
      error.value = 'Сначала повторно загрузите сохранённые настройки откликов'
      return false
    }
    if (!dirty.value) return true
    saving.value = true
    error.value = ''
    try {
      const sent = payload()
      const problem = hasOwnLetter() && fixedLetterEmptyError(sent)
      if (problem) throw new Error(problem)
      await saveSettings(sent, account())
      tracker.commit(sent)
      onSaved()
      return !dirty.value
    } catch (failure) {
      // The page loads anew, and says why.
      if (failure instanceof HhAccountChanged) return false
      error.value = failureText(failure, t('Ошибка сохранения фильтров'))
      return false
    } finally {
      saving.value = false
    }
  }

  /** Call it for every click and input event around the filters, in the capture phase: before a control changes one. */
  function markTouched(): void {
    if (isReady()) tracker.markTouched()
  }

  return reactive({
    dirty,
    saving: readonly(saving),
    /** For a moment after a save. */
    saved: saved.on,
    showSaved: saved.start,
    error,
    payload,
    markTouched,
    /** What is shown now counts as unchanged, until the next touch. */
    forgetEdits: tracker.reset,
    save,
  })
}
