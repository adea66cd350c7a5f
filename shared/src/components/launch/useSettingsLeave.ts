import { reactive, readonly, ref, toRef, watch } from 'vue'
import { useKeptWork } from '@shared/composables/useKeptWork'
import { useUnsavedWork } from '@shared/composables/useUnsavedWork'
import { waitAtMost } from '@shared/utils/waitAtMost'
import type { LaunchState } from './launchState'
import type { LaunchSettings } from './useLaunchSettings'
import type { SettingsView } from './useSettingsView'

/** How long to wait for a save that is on its way before asking the user about unsaved changes. */
const SAVE_MS = 1500

/**
 * Protects unsaved settings: asks before the user leaves the page, and restores them when the user signs in again after
 * their session has expired.
 */
export function useSettingsLeave(page: LaunchState, settings: LaunchSettings, view: SettingsView) {
  const { record, controller } = settings
  const { state, replies } = controller
  const asking = ref(false)

  const { resolveLeave } = useUnsavedWork({
    name: () => `launch-settings:${settings.accountId}`,
    dirty: toRef(() => record.edited),
    losable: toRef(() => record.dirty),
    prompt: asking,
    async mayLeave(ask) {
      await waitAtMost(SAVE_MS, saveEnd())
      return !record.dirty || ask()
    },
    ready: () => settings.ready,
    take: () => ({
      filters: settings.filters,
      selectedResume: state.selectedResume,
      coverLetterMode: state.coverLetterMode,
      fixedCoverLetter: state.fixedCoverLetter,
      isOpen: view.isOpen,
    }),
    saved: record.savedForm,
    bringBack({ filters, isOpen, ...choices }) {
      record.markTouched()
      settings.filters = filters
      Object.assign(state, choices)
      if (isOpen) view.open()
    },
  })
  // They load by themselves, and later than the other settings.
  useKeptWork({
    name: () => `chat-wishes:${settings.accountId}`,
    dirty: toRef(() => replies.promptDirty),
    ready: () => settings.ready && !replies.loading && !replies.loadError,
    take: () => replies.prompt,
    bringBack: (wishes) => (replies.prompt = wishes),
  })

  /** Resolves when nothing is being saved. A start also saves what is unsaved, a moment later. */
  function saveEnd(): Promise<void> {
    const isSaving = () => record.saving || (page.starting && record.runDirty)
    return new Promise((resolve) => {
      if (!isSaving()) return resolve()
      watch(isSaving, () => resolve(), { once: true })
    })
  }

  async function saveAndLeave(): Promise<void> {
    if (await view.save()) resolveLeave(true)
    // The letter is empty. Stay on the page, where its field says so.
    else if (record.letterProblem()) resolveLeave(false)
  }

  return reactive({
    asking: readonly(asking),
    stay: () => resolveLeave(false),
    discard: () => resolveLeave(true),
    saveAndLeave,
  })
}
