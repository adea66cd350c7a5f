import { reactive } from 'vue'
import type { UserSettings } from '@shared/api'
import { useOwnLetter } from '@shared/components/coverLetter/useOwnLetter'
import { useCompanyBlacklist } from '@shared/components/filters/useCompanyBlacklist'
import { t } from '@shared/i18n'
import { type CoverLetterMode, readCoverLetter } from '@shared/lib/accountFilters'
import { failureText } from '@shared/lib/failureText'
import { normalizeSelectedResume } from '@shared/lib/resumeSelection'
import { saveSettings } from '@shared/lib/saveSettings'
import { useChatReplies } from './useChatReplies'

interface ApplySettingsState {
  /** The HH account whose settings are shown: null for none, undefined until they have been read. */
  account: number | null | undefined
  /** The AI fills in employers' questionnaires. */
  answerEmployerQuestions: boolean
  questionnaireSaving: boolean
  /** The address of the chosen resume. */
  selectedResume: string | null
  applyModel: string | null
  coverLetterMode: CoverLetterMode
  fixedCoverLetter: string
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
  const state = reactive<ApplySettingsState>({
    account: undefined,
    answerEmployerQuestions: true,
    questionnaireSaving: false,
    selectedResume: null,
    applyModel: null,
    coverLetterMode: 'ai',
    fixedCoverLetter: '',
  })
  const letter = useOwnLetter({
    get: () => state.fixedCoverLetter,
    set: (text) => (state.fixedCoverLetter = text),
    isUsed: () => state.coverLetterMode === 'fixed',
  })
  const blacklist = useCompanyBlacklist(() => state.account)
  const replies = useChatReplies(reportError, scopeVersion)

  /** The position that the server is known to hold. */
  let questionsSaved = true

  function hydrateSettings(settings: UserSettings): void {
    state.account = settings.hh_session_id ?? null
    questionsSaved = settings.answer_employer_questions ?? true
    if (!state.questionnaireSaving) state.answerEmployerQuestions = questionsSaved
    state.applyModel = settings.apply_model || settings.llm_model || null
    state.selectedResume = normalizeSelectedResume(settings.selected_resume_url)
    const stored = readCoverLetter(settings)
    state.coverLetterMode = stored.mode
    state.fixedCoverLetter = stored.text
  }

  async function toggleEmployerQuestions(on: boolean): Promise<void> {
    if (state.questionnaireSaving) return
    reportError('')
    state.questionnaireSaving = true
    state.answerEmployerQuestions = on
    try {
      await saveSettings({ answer_employer_questions: on })
      questionsSaved = on
    } catch (failure) {
      reportError(failureText(failure, t('Не удалось сохранить настройку анкет')))
    } finally {
      state.answerEmployerQuestions = questionsSaved
      state.questionnaireSaving = false
    }
  }

  return { state, letter, blacklist, replies, hydrateSettings, toggleEmployerQuestions }
}
