import { computed, onMounted, reactive, readonly, ref } from 'vue'
import type { SettingsPatch, UserSettings } from '@shared/api'
import { useFlash } from '@shared/composables/useFlash'
import { useHhSwitch } from '@shared/composables/useHhSwitch'
import { useLoad } from '@shared/composables/useLoad'
import { useUnsavedWork } from '@shared/composables/useUnsavedWork'
import { t } from '@shared/i18n'
import { employerContact } from '@shared/lib/employerContact'
import { failureText } from '@shared/lib/failureText'
import { letterMode } from '@shared/lib/letterMode'
import { HhAccountChanged } from '@shared/lib/requireHhAccount'
import { saveSettings, settingsToSave } from '@shared/lib/saveSettings'
import { settingsQuery } from '@shared/lib/serverQueries'

const SAVED_MS = 3500

const promptOf = (settings: UserSettings | null) => settings?.cover_letter_prompt ?? ''
const languageOf = (settings: UserSettings | null) => settings?.cover_letter_language || 'ru'

/**
 * The form of the user's wishes for cover letters, and the letters' language. The server keeps the wishes for each HH
 * account, so a save first makes sure that the account is still the one whose wishes the form shows.
 */
export function useLetterWishes() {
  const promptValue = ref('')
  const language = ref('ru')
  const isSaving = ref(false)
  const error = ref('')
  const saved = useFlash(SAVED_MS)
  /** Another HH account has become active since the page was opened. */
  const accountSwitched = ref(false)
  const confirmLeave = ref(false)
  const leaveBlocked = ref(false)

  const stored = useLoad(
    () => settingsQuery.ensure(),
    (failure) => failureText(failure, t('Ошибка загрузки')),
    { onAnswer: show },
  )
  const savedPrompt = computed(() => promptOf(stored.data))
  const savedLanguage = computed(() => languageOf(stored.data))
  const hasChanges = computed(
    () =>
      stored.data !== null &&
      (promptValue.value !== savedPrompt.value || language.value !== savedLanguage.value),
  )

  /** What the user has edited stays. `stored.data` still has the answer before this one. */
  function show(answer: UserSettings): void {
    const before = stored.data
    if (before && accountOf(before) !== accountOf(answer)) accountSwitched.value = true
    if (!before || promptValue.value === savedPrompt.value) promptValue.value = promptOf(answer)
    if (!before || language.value === savedLanguage.value) language.value = languageOf(answer)
  }

  function discardEdits(): void {
    promptValue.value = savedPrompt.value
    language.value = savedLanguage.value
    accountSwitched.value = false
  }

  async function save(): Promise<boolean> {
    const before = { cover_letter_prompt: savedPrompt.value, cover_letter_language: savedLanguage.value }
    const now = { cover_letter_prompt: promptValue.value, cover_letter_language: language.value }
    const done = await write(settingsToSave(before, now), t('Ошибка сохранения'))
    if (done) saved.start()
    return done
  }

  /** Clears the saved wishes, and the field unless the user goes on typing. */
  async function reset(): Promise<void> {
    const before = promptValue.value
    const done = await write({ cover_letter_prompt: '' }, t('Ошибка сброса'))
    if (done && promptValue.value === before) promptValue.value = ''
  }

  async function write(changes: SettingsPatch, fallback: string): Promise<boolean> {
    if (isSaving.value) return false
    isSaving.value = true
    saved.stop()
    error.value = ''
    accountSwitched.value = false
    try {
      await saveSettings(changes, stored.data && accountOf(stored.data))
      stored.update((settings) => ({ ...settings, ...changes }))
      return true
    } catch (failure) {
      // The page shows the new account's wishes, and says so.
      if (failure instanceof HhAccountChanged) return false
      error.value = failureText(failure, fallback)
      // The server may have saved a part.
      void stored.refresh()
      return false
    } finally {
      isSaving.value = false
    }
  }

  const { resolveLeave } = useUnsavedWork({
    name: () => `cover-letter:${stored.data && accountOf(stored.data)}`,
    dirty: hasChanges,
    saving: isSaving,
    prompt: confirmLeave,
    mayLeave(ask) {
      if (!isSaving.value) return ask()
      leaveBlocked.value = true
      return false
    },
    ready: () => stored.data !== null,
    take: () => ({ prompt: promptValue.value, code: language.value }),
    saved: () => ({ prompt: savedPrompt.value, code: savedLanguage.value }),
    bringBack(typed) {
      promptValue.value = typed.prompt
      language.value = typed.code
    },
  })

  onMounted(stored.load)
  useHhSwitch(() => stored.refresh())

  return reactive({
    promptValue,
    language,
    savedPrompt,
    contact: computed(() => employerContact(promptValue.value, stored.data?.profile_contact)),
    hasChanges,
    /** Who writes the letters: the wishes are for those of the AI. */
    mode: computed(() => stored.data && letterMode(stored.data)),
    /** False until the settings have been read for the first time. */
    ready: computed(() => stored.data !== null),
    loadError: computed(() => stored.error),
    load: stored.load,
    isSaving: readonly(isSaving),
    saved: saved.on,
    error: readonly(error),
    save,
    reset,
    accountSwitched,
    discardEdits,
    confirmLeave: readonly(confirmLeave),
    /** The user tried to leave during a save. */
    leaveBlocked: readonly(leaveBlocked),
    finishLeave: resolveLeave,
  })
}

const accountOf = ({ hh_session_id: id }: UserSettings) => id ?? null
