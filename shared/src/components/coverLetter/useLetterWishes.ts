import { computed, onMounted, onScopeDispose, reactive, readonly, ref } from 'vue'
import { api, type SettingsPatch, type UserSettings } from '@shared/api'
import { useFlash } from '@shared/composables/useFlash'
import { useKeptDraft } from '@shared/composables/useKeptDraft'
import { useLoad } from '@shared/composables/useLoad'
import { useUnsavedChangesGuard } from '@shared/composables/useUnsavedChangesGuard'
import { t } from '@shared/i18n'
import { employerContact } from '@shared/lib/employerContact'
import { failureText } from '@shared/lib/failureText'
import { letterMode } from '@shared/lib/letterMode'
import { settingsQuery } from '@shared/lib/serverQueries'
import { notifyServerStateEvent, onServerStateEvent } from '@shared/lib/serverStateBus'
import { extractSaveError } from '@shared/lib/settingsSave'
import { waitAtMost } from '@shared/utils/waitAtMost'

const SAVED_MS = 3500
const READ_BACK_MS = 5000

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

  const takeKept = useKeptDraft('cover-letter', () =>
    stored.data && hasChanges.value
      ? { prompt: promptValue.value, code: language.value, account: accountOf(stored.data) }
      : null,
  )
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
    const kept = takeKept()
    if (!kept) return
    promptValue.value = kept.prompt
    language.value = kept.code
    accountSwitched.value = kept.account !== accountOf(answer)
  }

  function discardEdits(): void {
    promptValue.value = savedPrompt.value
    language.value = savedLanguage.value
    accountSwitched.value = false
  }

  async function save(): Promise<boolean> {
    const done = await write(
      { cover_letter_prompt: promptValue.value, cover_letter_language: language.value },
      t('Ошибка сохранения'),
    )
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
      if (!(await accountHolds())) return false
      const refusal = extractSaveError(await api.updateSettings(changes))
      if (refusal) throw new Error(refusal)
      stored.update((settings) => ({ ...settings, ...changes }))
      return true
    } catch (failure) {
      if (await isStored(changes)) return true
      error.value = failureText(failure, fallback)
      return false
    } finally {
      isSaving.value = false
    }
  }

  /** The user may have switched accounts in another window. */
  async function accountHolds(): Promise<boolean> {
    const now = await settingsQuery.refresh()
    if (!stored.data || accountOf(now) === accountOf(stored.data)) return true
    notifyServerStateEvent('hh-session-switched')
    return false
  }

  /** After a failure: the server may have saved the changes although its answer was lost. */
  async function isStored(changes: SettingsPatch): Promise<boolean> {
    settingsQuery.invalidate()
    let read = false
    await waitAtMost(
      READ_BACK_MS,
      stored.refresh().then((shown) => (read = shown)),
    )
    const { cover_letter_prompt: prompt, cover_letter_language: code } = changes
    return read && prompt === savedPrompt.value && (code === undefined || code === savedLanguage.value)
  }

  const { resolveLeave } = useUnsavedChangesGuard(hasChanges, isSaving, confirmLeave, (ask) => {
    if (!isSaving.value) return ask()
    leaveBlocked.value = true
    return false
  })

  onMounted(stored.load)
  onScopeDispose(
    onServerStateEvent((event) => {
      if (event === 'hh-session-switched') void stored.refresh()
    }),
  )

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
