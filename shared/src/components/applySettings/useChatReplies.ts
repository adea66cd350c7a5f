import { computed, reactive, readonly, ref } from 'vue'
import { api, type RobotReplyStatus } from '@shared/api'
import { useFlash } from '@shared/composables/useFlash'
import { useLatest } from '@shared/composables/useLatest'
import { useLoad } from '@shared/composables/useLoad'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { changeOnServer } from '@shared/lib/changeOnServer'
import { failureText } from '@shared/lib/failureText'
import { flipTo } from '@shared/lib/flipTo'
import { requireHhAccount } from '@shared/lib/requireHhAccount'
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
  const promptSaved = useFlash(SAVED_MS, () => promptDirty.value)
  const promptDirty = computed(() => prompt.value !== storedPrompt.value)

  const status = useLoad(
    () => api.getRobotReplyStatus(),
    () => t('Не удалось загрузить настройки AI-ответов. Попробуй ещё раз.'),
    { onDemand: true, onAnswer: hydrate },
  )

  /** Shows the server's state. Wishes that the user is editing stay. */
  function hydrate(held: Partial<RobotReplyStatus>): void {
    if (!toggling.value) enabled.value = Boolean(held.enabled)
    hasSession.value = Boolean(held.has_session)
    if (typeof held.max_messages === 'number' && !maxSave.unsaved) maxMessages.value = held.max_messages
    if (!promptDirty.value) prompt.value = held.prompt ?? ''
    storedPrompt.value = held.prompt ?? ''
  }

  /** Makes a change for the HH account on screen. Rejects unless the server holds it, also if only its answer was lost. */
  async function change(
    request: () => Promise<unknown>,
    isHeld: (status: RobotReplyStatus) => boolean,
  ): Promise<void> {
    await requireHhAccount()
    await changeOnServer(request, async () => isHeld(await api.getRobotReplyStatus()))
  }

  async function toggle(): Promise<void> {
    if (toggling.value || !hasSession.value) return
    const isSamePage = page.capture()
    const wanted = !enabled.value
    let now = wanted
    reportError('')
    toggling.value = true
    enabled.value = wanted
    try {
      await change(
        async () => (now = await flipTo(wanted, api.toggleRobotReply)),
        (held) => Boolean(held.enabled) === wanted,
      )
    } catch (failure) {
      now = !wanted
      reportError(failureText(failure, t('Ошибка')))
    }
    toggling.value = false
    if (!isSamePage()) {
      // `hydrate` has left the switch alone meanwhile, and the page may be about another account by now.
      enabled.value = Boolean(status.data?.enabled)
      return
    }
    // An answer from before this change would undo it.
    status.update((held) => ({ ...held, enabled: now }))
    enabled.value = now
    if (now === wanted)
      toast.success(now ? t('AI-ответы в чатах включены') : t('AI-ответы в чатах выключены'))
  }

  const maxSave = useLatestSave(async (max_messages: number) => {
    reportError('')
    try {
      await change(
        () => api.setRobotReplyMaxMessages(max_messages),
        (held) => held.max_messages === max_messages,
      )
    } catch (failure) {
      reportError(failureText(failure, t('Не удалось сохранить лимит')))
    }
  }, TYPING_PAUSE_MS)

  /** What the number field reports; null while the user is still typing. */
  function setMax(value: number | null): void {
    if (value === null || !Number.isFinite(value)) return
    maxMessages.value = Math.min(MAX_REPLIES, Math.max(1, Math.round(value) || 1))
    if (hasSession.value) maxSave.save(maxMessages.value)
  }

  /** Rejects unless the server holds the wishes that were shown. */
  async function storePrompt(): Promise<void> {
    const sent = prompt.value
    promptSaving.value = true
    try {
      await change(
        () => api.setRobotReplyPrompt(sent),
        (held) => (held.prompt ?? '') === sent,
      )
      storedPrompt.value = sent
      promptSaved.start()
    } finally {
      promptSaving.value = false
    }
  }

  /** The wishes alone, by a button of their own. */
  async function savePrompt(): Promise<void> {
    if (promptSaving.value || !hasSession.value) return
    reportError('')
    await storePrompt().catch((failure: unknown) =>
      reportError(failureText(failure, t('Не удалось сохранить пожелания'))),
    )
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
    loading: computed(() => status.loading),
    loadError: computed(() => status.error),
    load: status.load,
    hydrate,
    toggle,
    setMax,
    storePrompt,
    savePrompt,
  })
}

export type ChatReplies = ReturnType<typeof useChatReplies>
