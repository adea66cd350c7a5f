import { reactive, readonly, ref } from 'vue'
import type { UserSettings } from '@shared/api'
import { useFlash } from '@shared/composables/useFlash'
import { useLatest } from '@shared/composables/useLatest'
import { useReplacedText } from '@shared/composables/useReplacedText'
import { t } from '@shared/i18n'
import { isAnalysisScopeActive } from '@shared/lib/resumeAnalysisStorage'
import { saveSettings } from '@shared/lib/saveSettings'
import { settingsQuery } from '@shared/lib/serverQueries'
import { hasPromptChanged, roastDrafts } from './roastDrafts'
import type { RoastState } from './roastState'

/** The field accepts no more characters. Longer prompts exist only if they were entered in the settings. */
export const PROMPT_MAX = 500
const SAVED_MS = 3500

/** The instructions that the user can give to the AI for its reviews. */
export function useRoastPrompt(page: RoastState) {
  const latest = useLatest()
  const promptSaving = ref(false)
  const promptError = ref('')
  const promptSaved = useFlash(SAVED_MS, hasPromptChanged)
  const former = useReplacedText(
    () => roastDrafts.customPrompt,
    (text) => (roastDrafts.customPrompt = text),
  )

  /** Shows the prompt that is saved on the server, unless the user has typed something else. */
  function takeSettings(settings: UserSettings | null): void {
    if (!settings) return
    const stored = settings.roast_prompt ?? ''
    if (!hasPromptChanged()) roastDrafts.customPrompt = stored
    roastDrafts.savedPrompt = stored
  }

  /** Saves the prompt. Returns false if that failed. */
  async function persistCustomPrompt(): Promise<boolean> {
    const { scope } = page
    try {
      // If the saved prompt has not loaded yet, the field is empty, and saving it would delete the prompt. So load it
      // first.
      if (roastDrafts.savedPrompt === null) {
        const settings = await settingsQuery.ensure()
        if (!isAnalysisScopeActive(scope)) return false
        takeSettings(settings)
        if (!hasPromptChanged()) return true
        // The user hasn't seen the prompt that is now being replaced.
        if (roastDrafts.savedPrompt) former.replace(roastDrafts.customPrompt, roastDrafts.savedPrompt)
      }
      const prompt = roastDrafts.customPrompt
      await saveSettings({ roast_prompt: prompt })
      if (isAnalysisScopeActive(scope)) roastDrafts.savedPrompt = prompt
      return true
    } catch {
      return false
    }
  }

  async function saveCustomPrompt(): Promise<void> {
    if (promptSaving.value || !isAnalysisScopeActive(page.scope)) return
    const isCurrent = latest.begin()
    promptSaving.value = true
    promptError.value = ''
    const saved = await persistCustomPrompt()
    promptSaving.value = false
    if (!isCurrent()) return
    if (saved) promptSaved.start()
    else promptError.value = t('Не удалось сохранить промпт. Проверь соединение и попробуй ещё раз.')
  }

  return reactive({
    promptSaving: readonly(promptSaving),
    promptSaved: promptSaved.on,
    promptError,
    former,
    takeSettings,
    persistCustomPrompt,
    saveCustomPrompt,
  })
}

export type RoastPrompt = ReturnType<typeof useRoastPrompt>
