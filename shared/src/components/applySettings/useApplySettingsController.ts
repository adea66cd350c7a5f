import { onScopeDispose, reactive, watch } from 'vue'
import { api, type BlacklistEntry, type RobotReplyStatus, type UserSettings } from '@shared/api'
import { useFlash } from '@shared/composables/useFlash'
import { useLatest } from '@shared/composables/useLatest'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { accepted } from '@shared/lib/accepted'
import { type CoverLetterMode, readCoverLetter } from '@shared/lib/accountFilters'
import { failureText } from '@shared/lib/failureText'
import { normalizeSelectedResume } from '@shared/lib/resumeSelection'
import { onServerStateEvent } from '@shared/lib/serverStateBus'
import { useLatestSave } from './useLatestSave'

const MAX_REPLIES = 10
const TYPING_PAUSE_MS = 350
const SAVED_MS = 2500

interface ApplySettingsState {
  /** The AI fills in employers' questionnaires. */
  answerEmployerQuestions: boolean
  questionnaireSaving: boolean
  /** The address of the chosen resume. */
  selectedResume: string | null
  applyModel: string | null
  coverLetterMode: CoverLetterMode
  fixedCoverLetter: string
  /** The own letter is being written: until then its text can't be edited. */
  generatingFixed: boolean
  blacklist: BlacklistEntry[]
  blacklistLoadError: boolean
  blacklistSaving: boolean
  /** The name that is being typed. */
  newBlacklistCompany: string
  robotReplyEnabled: boolean
  /** An HH account is connected, so there are chats to reply in. */
  robotReplyHasSession: boolean
  robotReplyToggling: boolean
  /** Replies per chat, 1 to 10. */
  robotReplyMaxMessages: number
  robotReplyMaxSaving: boolean
  /** The user's wishes for the replies. */
  robotReplyPrompt: string
  robotReplyPromptOpen: boolean
  robotReplyPromptSaving: boolean
  /** For a moment after a save. */
  robotReplyPromptSaved: boolean
}

export type ApplySettingsController = ReturnType<typeof useApplySettingsController>

/**
 * The apply settings that save themselves, and the choices that the launch page saves with its filters. The page keeps
 * one controller and hands it to the settings panel. `scopeVersion` changes with every load of the page: what was
 * asked for before is dropped. `reportError` gets an empty text when a new attempt begins.
 */
export function useApplySettingsController(
  reportError: (message: string) => void,
  scopeVersion: () => number = () => 0,
) {
  const toast = useToast()
  const promptSaved = useFlash(SAVED_MS)
  const page = useLatest(scopeVersion)
  const blacklistLoads = useLatest(scopeVersion)
  const letters = useLatest()

  const state = reactive<ApplySettingsState>({
    answerEmployerQuestions: true,
    questionnaireSaving: false,
    selectedResume: null,
    applyModel: null,
    coverLetterMode: 'ai',
    fixedCoverLetter: '',
    generatingFixed: false,
    blacklist: [],
    blacklistLoadError: false,
    blacklistSaving: false,
    newBlacklistCompany: '',
    robotReplyEnabled: false,
    robotReplyHasSession: false,
    robotReplyToggling: false,
    robotReplyMaxMessages: 1,
    robotReplyMaxSaving: false,
    robotReplyPrompt: '',
    robotReplyPromptOpen: false,
    robotReplyPromptSaving: false,
    robotReplyPromptSaved: false,
  })
  watch(promptSaved.on, (on) => (state.robotReplyPromptSaved = on))

  /** The position that the server is known to hold. */
  let questionsSaved = true
  let accountId: number | null | undefined

  function hydrateSettings(settings: UserSettings): void {
    const account = settings.hh_session_id ?? null
    if (accountId !== undefined && accountId !== account) dropLetter()
    accountId = account
    questionsSaved = settings.answer_employer_questions ?? true
    if (!state.questionnaireSaving) state.answerEmployerQuestions = questionsSaved
    state.applyModel = settings.apply_model || settings.llm_model || null
    state.selectedResume = normalizeSelectedResume(settings.selected_resume_url)
    const letter = readCoverLetter(settings)
    state.coverLetterMode = letter.mode
    state.fixedCoverLetter = letter.text
  }

  function hydrateRobotReply(status: Partial<RobotReplyStatus>): void {
    state.robotReplyEnabled = Boolean(status.enabled)
    state.robotReplyHasSession = Boolean(status.has_session)
    if (typeof status.max_messages === 'number' && !maxSave.unsaved)
      state.robotReplyMaxMessages = status.max_messages
    state.robotReplyPrompt = status.prompt || ''
  }

  async function toggleEmployerQuestions(on: boolean): Promise<void> {
    if (state.questionnaireSaving) return
    reportError('')
    state.questionnaireSaving = true
    state.answerEmployerQuestions = on
    const fallback = t('Не удалось сохранить настройку анкет')
    try {
      await accepted(api.updateSettings({ answer_employer_questions: on }), fallback)
      questionsSaved = on
    } catch (error) {
      reportError(failureText(error, fallback))
    } finally {
      state.answerEmployerQuestions = questionsSaved
      state.questionnaireSaving = false
    }
  }

  /** Takes up to two minutes. */
  async function generateFixedLetter(): Promise<void> {
    if (state.generatingFixed) return
    const isCurrent = letters.begin()
    reportError('')
    state.generatingFixed = true
    const fallback = t('Ошибка генерации')
    try {
      const { letter } = await accepted(api.generateFixedCoverLetter(), fallback)
      if (!letter) throw new Error(fallback)
      if (isCurrent()) state.fixedCoverLetter = letter
    } catch (error) {
      if (isCurrent()) reportError(failureText(error, fallback))
    } finally {
      if (isCurrent()) state.generatingFixed = false
    }
  }

  /** A letter from the resume of one account is none for another. */
  function dropLetter(): void {
    letters.cancel()
    state.generatingFixed = false
  }

  async function loadBlacklist(): Promise<void> {
    const isCurrent = blacklistLoads.begin()
    try {
      const { items = [] } = await api.getBlacklist()
      if (!isCurrent()) return
      state.blacklist = items
      state.blacklistLoadError = false
    } catch {
      if (isCurrent()) state.blacklistLoadError = true
    }
  }

  async function addBlacklist(): Promise<void> {
    const company = state.newBlacklistCompany.trim()
    if (state.blacklistSaving || !company) return
    state.blacklistSaving = true
    try {
      await accepted(api.addToBlacklist(company))
      state.newBlacklistCompany = ''
      await loadBlacklist()
      toast.success(t('«{p0}» добавлена в чёрный список', { p0: company }))
    } catch {
      toast.error(t('Не удалось добавить в чёрный список'))
    } finally {
      state.blacklistSaving = false
    }
  }

  async function removeBlacklist(id: number): Promise<void> {
    if (state.blacklistSaving) return
    const before = state.blacklist
    const isSamePage = page.capture()
    // A list that is still on its way would bring the entry back.
    blacklistLoads.cancel()
    state.blacklistSaving = true
    state.blacklist = before.filter((entry) => entry.id !== id)
    try {
      await accepted(api.removeFromBlacklist(id))
    } catch {
      if (isSamePage()) state.blacklist = before
      await loadBlacklist()
      toast.error(t('Не удалось убрать из чёрного списка'))
    } finally {
      state.blacklistSaving = false
    }
  }

  /** The request flips what the server holds, whatever the window shows. */
  async function toggleRobotReply(): Promise<void> {
    if (state.robotReplyToggling || !state.robotReplyHasSession) return
    const isSamePage = page.capture()
    const before = state.robotReplyEnabled
    reportError('')
    state.robotReplyToggling = true
    state.robotReplyEnabled = !before
    try {
      const { enabled } = await accepted(api.toggleRobotReply())
      if (isSamePage()) state.robotReplyEnabled = enabled
      toast.success(enabled ? t('AI-ответы в чатах включены') : t('AI-ответы в чатах выключены'))
    } catch (error) {
      reportError(failureText(error, t('Ошибка')))
      // The answer may have been lost after the switch was flipped.
      const status = await api.getRobotReplyStatus().catch(() => null)
      if (isSamePage()) state.robotReplyEnabled = status ? Boolean(status.enabled) : before
    } finally {
      state.robotReplyToggling = false
    }
  }

  const maxSave = useLatestSave(async (max_messages: number) => {
    const fallback = t('Не удалось сохранить лимит')
    reportError('')
    state.robotReplyMaxSaving = true
    try {
      await accepted(api.setRobotReplyMaxMessages(max_messages), fallback)
    } catch (error) {
      reportError(failureText(error, fallback))
    } finally {
      state.robotReplyMaxSaving = false
    }
  }, TYPING_PAUSE_MS)

  function setRobotReplyMax(value: number): void {
    state.robotReplyMaxMessages = Math.min(MAX_REPLIES, Math.max(1, Math.round(value) || 1))
    if (state.robotReplyHasSession) maxSave.save(state.robotReplyMaxMessages)
  }

  /** What the number field reports; null while the user is still typing. */
  function onRobotReplyMaxInputEvent(value: number | null): void {
    if (value !== null && Number.isFinite(value)) setRobotReplyMax(value)
  }

  /** A field that is left empty shows the number that holds. */
  function onRobotReplyMaxChangeEvent({ target }: Event): void {
    ;(target as HTMLInputElement).value = String(state.robotReplyMaxMessages)
  }

  const bumpRobotReplyMax = (delta: number) => setRobotReplyMax((state.robotReplyMaxMessages || 1) + delta)

  async function saveRobotReplyPrompt(): Promise<void> {
    if (state.robotReplyPromptSaving || !state.robotReplyHasSession) return
    const fallback = t('Не удалось сохранить пожелания')
    reportError('')
    state.robotReplyPromptSaving = true
    try {
      await accepted(api.setRobotReplyPrompt(state.robotReplyPrompt), fallback)
      promptSaved.start()
    } catch (error) {
      reportError(failureText(error, fallback))
    } finally {
      state.robotReplyPromptSaving = false
    }
  }

  onScopeDispose(
    onServerStateEvent((event) => {
      if (event === 'hh-session-switched') dropLetter()
    }),
  )

  return {
    state,
    hydrateSettings,
    hydrateRobotReply,
    toggleEmployerQuestions,
    generateFixedLetter,
    loadBlacklist,
    addBlacklist,
    removeBlacklist,
    toggleRobotReply,
    onRobotReplyMaxInputEvent,
    onRobotReplyMaxChangeEvent,
    bumpRobotReplyMax,
    saveRobotReplyPrompt,
  }
}
