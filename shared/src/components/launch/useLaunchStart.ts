import { reactive, ref, shallowRef, watch } from 'vue'
import { api, type ApplyStartAnswer } from '@shared/api'
import { hasOpenExclusions, storeExclusions } from '@shared/components/filters/useCompanyBlacklist'
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'
import { activeHhAccount } from '@shared/lib/activeHhAccount'
import { apiErrorCode, operationErrorText } from '@shared/lib/apiErrors'
import { isRunGoing } from '@shared/lib/applyStatusStore'
import { failureText } from '@shared/lib/failureText'
import { hhMissingText } from '@shared/lib/hhMissingText'
import { HhAccountChanged } from '@shared/lib/requireHhAccount'
import { SettingsNotSaved } from '@shared/lib/saveSettings'
import { sessionEpoch } from '@shared/lib/serverStateBus'
import { startServerRun } from '@shared/lib/startServerRun'
import {
  type LaunchConditions,
  launchFingerprint,
  type LaunchReviewSummary,
  launchReviewSummary,
} from './launchReview'
import { type LaunchState, tellStartFailure } from './launchState'
import type { LaunchLoad } from './useLaunchLoad'

const CHANGED = 'Условия запуска изменились. Проверь настройки и подтверди отправку ещё раз.'
const SWITCHED = 'Аккаунт HH сменился — загрузили его настройки откликов. Проверь их и запусти ещё раз.'

interface LaunchReview {
  /** Changes with the conditions. */
  fingerprint: string
  summary: LaunchReviewSummary
}

/**
 * Starts a run in two steps. First the user reviews the settings, and nothing is sent. When they confirm, the changed
 * settings and the resume are saved, and then the run is started.
 */
export function useLaunchStart(page: LaunchState, load: LaunchLoad, conditions: LaunchConditions) {
  const { account, settings, resumes, form } = conditions
  const review = shallowRef<LaunchReview | null>(null)
  /** The user has confirmed the current review, or the last one if none is open. */
  const tried = ref(false)
  /** The search query of the last run that was started on this page. */
  const lastQuery = ref('')

  watch(
    () => page.generation,
    () => (review.value = null),
    { flush: 'sync' },
  )

  function openReview(): void {
    if (form.disabled) return
    form.query = form.query.trim()
    form.settleTarget()
    tried.value = false
    review.value = { fingerprint: launchFingerprint(conditions), summary: launchReviewSummary(conditions) }
  }

  function closeReview(): void {
    review.value = null
  }

  async function confirm(): Promise<void> {
    const confirmed = review.value
    if (!confirmed || page.starting) return
    if (form.disabled || launchFingerprint(conditions) !== confirmed.fingerprint) {
      closeReview()
      page.error = CHANGED
      return
    }
    tried.value = true
    await start(confirmed)
    if (review.value === confirmed) closeReview()
  }

  /**
   * Saves the settings and starts the run, even if the user leaves the page meanwhile. The request doesn't say for
   * which user and HH account it is, so nothing is started after a sign-out or when another account has become active.
   */
  async function start({ fingerprint, summary }: LaunchReview): Promise<void> {
    const session = sessionEpoch.value
    const active = activeHhAccount.value
    const isSignedOut = () => session !== sessionEpoch.value
    const isAsReviewed = () =>
      launchFingerprint(conditions) === fingerprint &&
      !settings.model.saving &&
      !settings.record.letterProblem()
    page.starting = true
    page.error = ''
    try {
      // First, because it can take a while: all the rest has to hold when the run begins.
      const refusal = await storeExclusions()
      if (refusal) throw new Error(refusal)
      const now = await settings.readAgain()
      // What the user has edited meanwhile stays.
      if (!isAsReviewed()) throw new Error(CHANGED)
      if (now) settings.takeChanges(now)
      if (!isAsReviewed()) throw new Error(CHANGED)
      settings.record.takeResume(resumes.chosen?.url ?? null)
      await settings.record.storeForRun()
      if (isSignedOut()) throw new Error()
      if (active !== activeHhAccount.value) throw new HhAccountChanged()
      if (hasOpenExclusions()) throw new Error(CHANGED)
      await send(summary.query, summary.target)
    } catch (failure) {
      if (isSignedOut())
        return tellStartFailure(page, t('Сессия закончилась до запуска. Войди и запусти ещё раз.'))
      const isReloading = failure instanceof HhAccountChanged && !page.left
      const fallback = failure instanceof SettingsNotSaved ? t('Ошибка сохранения') : ''
      tellStartFailure(page, isReloading ? SWITCHED : failureText(failure, fallback), failure)
      // The server may have refused because the HH account was signed out elsewhere.
      void load.refreshDashboard()
    } finally {
      page.starting = false
    }
  }

  async function send(query: string, target: number): Promise<void> {
    const answer = await startServerRun(() => api.startApply({ query, target_vacancies: target }))
    if (!answer) return follow(query)
    if (applyHhLimitResponse(answer, 'active')) return
    const code = apiErrorCode(answer)
    if (code === 'no_session')
      throw new Error(hhMissingText(t('Сначала подключите аккаунт {p0}', { p0: HH_SITE })))
    if (code === 'already_active') {
      if (await isRunGoing()) return follow('')
      throw new Error(answer.message || t('Уже идёт другой автоотклик'))
    }
    throw new Error(answer.message || operationErrorText(code) || '')
  }

  /** Shows the run that is going. `query` is empty if it wasn't started on this page. */
  function follow(query: string): void {
    lastQuery.value = query
    page.taskActive = true
  }

  /**
   * Handles a start that was refused because HH accepts no more applications from the account for now. Returns false
   * for any other answer. `source` is "pinned" for a start from a saved query, which may use another account than the
   * active one.
   */
  function applyHhLimitResponse(answer: ApplyStartAnswer, source: 'active' | 'pinned'): boolean {
    if (apiErrorCode(answer) !== 'hh_limit_paused') return false
    const { paused_until: until, hh_session_id: id } = answer
    const isShown = !page.left && (id == null || id === account.session?.id)
    if (isShown && account.session && until && Date.parse(until) > Date.now()) {
      account.pause(until)
      return true
    }
    tellStartFailure(
      page,
      answer.message || t('{p0} сообщает, что дневной лимит откликов исчерпан.', { p0: HH_SITE }),
    )
    if (source === 'active') void load.refreshDashboard()
    return true
  }

  return reactive({
    review,
    tried,
    lastQuery,
    openReview,
    closeReview,
    confirm,
    follow,
    applyHhLimitResponse,
  })
}

export type LaunchStart = ReturnType<typeof useLaunchStart>
