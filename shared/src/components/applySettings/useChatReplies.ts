import { computed, reactive, readonly, ref } from 'vue'
import { api, type RobotReplyStatus } from '@shared/api'
import { useFlash } from '@shared/composables/useFlash'
import { useLatest } from '@shared/composables/useLatest'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { failureText } from '@shared/lib/failureText'
import { isAnswerLost } from '@shared/lib/isAnswerLost'
import { useLatestSave } from './useLatestSave'

const MAX_REPLIES = 10
const TYPING_PAUSE_MS = 350
const SAVED_MS = 2500

/**
 * The AI's replies to employers in the chats of the active HH account. The switch and the number of replies save
 * themselves; the user's wishes wait for `savePrompt`. `reportError` gets an empty text when a new attempt begins.
 */
export function useChatReplies(reportError: (message: string) => void, scopeVersion: () => number) {
  const page = useLatest(scopeVersion)
  const toast = useToast()
  const enabled = ref(false)
  const hasSession = ref(false)
  const toggling = ref(false)
  const maxMessages = ref(1)
  const prompt = ref('')
  const storedPrompt = ref('')
  const promptSaving = ref(false)
  const promptSaved = useFlash(SAVED_MS)
  const promptDirty = computed(() => prompt.value !== storedPrompt.value)

  /** Shows the server's state. Wishes that the user is editing stay. */
  function hydrate(status: Partial<RobotReplyStatus>): void {
    enabled.value = Boolean(status.enabled)
    hasSession.value = Boolean(status.has_session)
    if (typeof status.max_messages === 'number' && !maxSave.unsaved) maxMessages.value = status.max_messages
    if (!promptDirty.value) prompt.value = status.prompt ?? ''
    storedPrompt.value = status.prompt ?? ''
  }

  /** After a failure: whether the server has made the change all the same, and only its answer was lost. */
  async function isHeld(failure: unknown, isDone: (status: RobotReplyStatus) => boolean): Promise<boolean> {
    if (!isAnswerLost(failure)) return false
    const status = await api.getRobotReplyStatus().catch(() => null)
    return status !== null && isDone(status)
  }

  /** The request flips what the server holds, whatever the window shows. */
  async function toggle(): Promise<void> {
    if (toggling.value || !hasSession.value) return
    const isSamePage = page.capture()
    const wanted = !enabled.value
    reportError('')
    toggling.value = true
    enabled.value = wanted
    let now = wanted
    try {
      now = (await api.toggleRobotReply()).enabled
    } catch (failure) {
      if (!(await isHeld(failure, (status) => Boolean(status.enabled) === wanted))) {
        now = !wanted
        reportError(failureText(failure, t('Ошибка')))
      }
    }
    toggling.value = false
    if (!isSamePage()) return
    enabled.value = now
    if (now === wanted)
      toast.success(now ? t('AI-ответы в чатах включены') : t('AI-ответы в чатах выключены'))
  }

  const maxSave = useLatestSave(async (max_messages: number) => {
    reportError('')
    try {
      await api.setRobotReplyMaxMessages(max_messages)
    } catch (failure) {
      if (await isHeld(failure, (status) => status.max_messages === max_messages)) return
      reportError(failureText(failure, t('Не удалось сохранить лимит')))
    }
  }, TYPING_PAUSE_MS)

  /** What the number field reports; null while the user is still typing. */
  function setMax(value: number | null): void {
    if (value === null || !Number.isFinite(value)) return
    maxMessages.value = Math.min(MAX_REPLIES, Math.max(1, Math.round(value) || 1))
    if (hasSession.value) maxSave.save(maxMessages.value)
  }

  /** A field that is left empty shows the number that holds. */
  function showMax({ target }: Event): void {
    ;(target as HTMLInputElement).value = String(maxMessages.value)
  }

  /** Returns true when the server holds the wishes that were shown. */
  async function savePrompt(): Promise<boolean> {
    if (promptSaving.value || !hasSession.value) return false
    const sent = prompt.value
    reportError('')
    promptSaving.value = true
    try {
      await api.setRobotReplyPrompt(sent).catch(async (failure: unknown) => {
        if (!(await isHeld(failure, (status) => (status.prompt ?? '') === sent))) throw failure
      })
      storedPrompt.value = sent
      promptSaved.start()
      return true
    } catch (failure) {
      reportError(failureText(failure, t('Не удалось сохранить пожелания')))
      return false
    } finally {
      promptSaving.value = false
    }
  }

  return reactive({
    enabled: readonly(enabled),
    /** An HH account is connected, so there are chats to reply in. */
    hasSession: readonly(hasSession),
    toggling: readonly(toggling),
    /** Replies per chat, 1 to 10. */
    maxMessages: readonly(maxMessages),
    /** The user's wishes for the replies. */
    prompt,
    /** The wishes on screen aren't those that the server holds. */
    promptDirty,
    promptSaving: readonly(promptSaving),
    /** For a moment after a save. */
    promptSaved: promptSaved.on,
    hydrate,
    toggle,
    setMax,
    showMax,
    savePrompt,
  })
}

export type ChatReplies = ReturnType<typeof useChatReplies>
