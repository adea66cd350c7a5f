import { reactive, readonly, ref, toRef, watch } from 'vue'
import { useUnsavedWork } from '@shared/composables/useUnsavedWork'
import { waitAtMost } from '@shared/utils/waitAtMost'
import type { LaunchSettings } from './useLaunchSettings'
import type { SettingsView } from './useSettingsView'

/** Most saves end sooner. Whoever leaves meanwhile needs no question. */
const SAVE_MS = 1500

/** Keeps unsaved settings: asks before the user leaves the page, and brings them back after an expired session. */
export function useSettingsLeave(settings: LaunchSettings, view: SettingsView) {
  const { record, controller } = settings
  const { state, replies } = controller
  const asking = ref(false)

  const { resolveLeave } = useUnsavedWork({
    name: () => `launch-settings:${settings.accountId}`,
    dirty: toRef(() => record.dirty),
    prompt: asking,
    async mayLeave(ask) {
      await waitAtMost(SAVE_MS, saveEnd())
      return !record.dirty || ask()
    },
    ready: () => settings.ready,
    take: () => ({
      filters: settings.filters,
      resume: state.selectedResume,
      letterMode: state.coverLetterMode,
      letter: state.fixedCoverLetter,
      wishes: replies.prompt,
      isOpen: view.isOpen,
    }),
    bringBack(typed) {
      record.markTouched()
      settings.filters = typed.filters
      state.selectedResume = typed.resume
      state.coverLetterMode = typed.letterMode
      state.fixedCoverLetter = typed.letter
      replies.prompt = typed.wishes
      if (typed.isOpen) view.open()
    },
  })

  /** Resolves when no save is under way. */
  function saveEnd(): Promise<void> {
    return new Promise((resolve) => {
      if (!record.saving) return resolve()
      watch(
        () => record.saving,
        () => resolve(),
        { once: true },
      )
    })
  }

  async function saveAndLeave(): Promise<void> {
    if (await view.save()) resolveLeave(true)
    // The field says what is missing.
    else if (record.letterProblem()) resolveLeave(false)
  }

  // The user may have been asked during a save. Once it has saved everything, there is nothing to ask.
  watch(
    () => record.saving,
    (saving) => {
      if (!saving && !record.dirty && asking.value) resolveLeave(true)
    },
  )

  return reactive({
    asking: readonly(asking),
    stay: () => resolveLeave(false),
    discard: () => resolveLeave(true),
    saveAndLeave,
  })
}
