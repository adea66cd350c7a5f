import { computed, onMounted, onScopeDispose, reactive, readonly, ref } from 'vue'
import { api, type DashboardSession, type DashboardSummary, type UserSettings } from '@shared/api'
import { useLatest } from '@shared/composables/useLatest'
import { useReconnect } from '@shared/composables/useReconnect'
import { useRefetchOnReturn } from '@shared/composables/useRefetchOnReturn'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { announceHhSwitch } from '@shared/lib/activeHhAccount'
import {
  adoptAnalysis,
  analysisSessionVersion,
  createAnalysisScope,
  isAnalysisScopeActive,
  loadAnalysis,
} from '@shared/lib/resumeAnalysisStorage'
import { normalizeSelectedResume, resumeId } from '@shared/lib/resumeSelection'
import { inflightPreview } from '@shared/lib/roastPreviewRuns'
import { loadRoastResume, saveRoastResume } from '@shared/lib/roastResumeChoice'
import { dashboardQuery, settingsQuery } from '@shared/lib/serverQueries'
import { onServerStateEvent } from '@shared/lib/serverStateBus'
import { claimDrafts, roastDrafts } from './roastDrafts'
import { hasPreviewSource, runOf } from './roastRun'
import type { RoastState } from './roastState'
import type { RoastPlan } from './useRoastPlan'
import type { RoastPrompt } from './useRoastPrompt'
import type { RoastReview } from './useRoastReview'

/** How long to wait for the server's list of presets. The page has a list of its own. */
const PRESETS_MS = 3000

const isSameResume = (one: string | null, other: string | null) =>
  resumeId(one ?? '') === resumeId(other ?? '')

const sessionIn = (dashboard: DashboardSummary | null): DashboardSession | null | undefined =>
  dashboard ? (dashboard.hh_session ?? null) : undefined

/** Finds out which user and which HH account the page is for. */
export function useRoastAccount(page: RoastState) {
  const latest = useLatest()
  /** The active HH account: undefined until it is known, null if there is none. */
  const session = ref(sessionIn(dashboardQuery.data.value))
  const dashLoadFailed = ref(false)

  /** Loads both, again if the last attempt has failed. */
  async function identify(): Promise<void> {
    const isCurrent = latest.begin()
    const version = analysisSessionVersion()
    const [dashboard, me] = await Promise.all([
      dashboardQuery.ensure().catch(() => null),
      api.authMe().catch(() => null),
    ])
    if (!isCurrent() || version !== analysisSessionVersion()) return
    dashLoadFailed.value = !dashboard
    session.value = sessionIn(dashboard)
    if (dashboard) {
      const known = isAnalysisScopeActive(page.scope) ? page.scope : null
      page.scope = createAnalysisScope(me?.user_id ?? known?.ownerId, session.value?.id ?? null)
      claimDrafts(page.scope)
      page.showManualInput ||= roastDrafts.resumeText !== ''
      // The user had chosen a resume before the account was known.
      if (!known && page.selectedResume) saveRoastResume(page.scope, page.selectedResume)
    }
  }

  return reactive({
    identify,
    session,
    dashLoadFailed,
    noHhSession: computed(() => session.value === null),
    hhSessionInvalid: computed(() => session.value?.is_valid === false),
    /** True unless the account is known to be missing or signed out. */
    isUsable: computed(
      () => session.value !== null && session.value?.is_valid !== false && !dashLoadFailed.value,
    ),
  })
}

export type RoastAccount = ReturnType<typeof useRoastAccount>

interface Parts {
  account: RoastAccount
  prompt: RoastPrompt
  plan: RoastPlan
  review: RoastReview
}

/** Prepares the page when it opens: loads the account and its settings, and restores the last review. */
export function useRoastRestore(
  page: RoastState,
  restoringAnalysis: { value: boolean },
  { account, prompt, plan, review }: Parts,
) {
  const latest = useLatest()
  const dashRetrying = ref(false)
  let isIncomplete = false
  /** The preset that the page has selected by itself. */
  let ownPreset = page.selectedPreset

  /** `asked` is false if the page loads again without the user's having asked for it. */
  async function restoreInitialAnalysis(asked = true): Promise<void> {
    const isCurrent = latest.begin()
    const version = analysisSessionVersion()
    const none = () => null
    const [presets, settings] = await Promise.all([
      api.getRoastPresets({ signal: AbortSignal.timeout(PRESETS_MS) }).catch(none),
      settingsQuery.ensure().catch(none),
      account.identify(),
    ])
    if (!isCurrent() || version !== analysisSessionVersion()) return
    isIncomplete = !presets || !settings || !page.scope || account.dashLoadFailed
    if (presets?.presets?.length) {
      page.presets = presets.presets
      if (!page.run && page.selectedPreset === ownPreset) {
        page.selectedPreset = ownPreset = presets.default ?? presets.presets[0]?.id ?? ownPreset
      }
    }
    prompt.takeSettings(settings)
    if (account.dashLoadFailed) return
    const shown = page.run?.scope
    // The review was shown before the account had loaded, and another HH account has become active since.
    if (shown && page.scope && shown.accountId !== page.scope.accountId) {
      announceHhSwitch(page.scope.accountId)
    } else bringBack(settings, asked)
  }

  function bringBack(settings: UserSettings | null, asked = true): void {
    page.selectedResume ??=
      loadRoastResume(page.scope) ?? normalizeSelectedResume(settings?.selected_resume_url)
    const { scope } = page
    adoptAnalysis(scope)
    const record = loadAnalysis(scope)
    if (!record || !isAnalysisScopeActive(scope) || page.run) return
    // The review would take the place of the text that the user is writing.
    if (!asked && roastDrafts.resumeText) return
    page.selectedModel = record.modelId ?? page.selectedModel
    page.selectedPreset = record.preset || page.selectedPreset
    const chosen = page.selectedResume
    if (record.isRefused) return
    if (chosen && record.resumeUrl && !isSameResume(chosen, record.resumeUrl)) return

    const run = inflightPreview(record.runId)?.run ?? runOf(scope, record)
    page.requiredSections = [...run.requiredSections]
    page.run = run
    // The user reviewed a text without an HH account and has connected one since. Its resume can get the edits.
    if (chosen && !run.resumeUrl) plan.chooseTarget(chosen)
    if (run.status === 'streaming') {
      run.wasStreamingInterrupted = true
      return
    }
    run.restoredAtIso = new Date(record.timestamp).toISOString()
    const hasOutcome = run.proposed ?? run.applyResult
    if (hasOutcome || !isSameResume(chosen, run.resumeUrl) || !hasPreviewSource(run)) return
    if (record.previewStatus !== 'error') void plan.requestPreview(run)
    else run.proposedError ||= t('Не удалось получить план изменений. Попробуй ещё раз.')
  }

  async function enter(): Promise<void> {
    restoringAnalysis.value = !page.run
    ownPreset = page.selectedPreset
    const version = analysisSessionVersion()
    await restoreInitialAnalysis()
    if (version === analysisSessionVersion()) restoringAnalysis.value = false
  }

  async function loadAgain(asked: boolean): Promise<void> {
    if (dashRetrying.value) return
    dashRetrying.value = true
    await restoreInitialAnalysis(asked)
    dashRetrying.value = false
  }

  function onResumePicked(url: string | null): void {
    page.selectedResume = url
    saveRoastResume(page.scope, url)
  }

  /** Called when the user returns to the window. They may have switched accounts or signed in to HH elsewhere. */
  async function checkAccount(): Promise<void> {
    const before = account.session
    const now = await dashboardQuery.refresh().catch(() => null)
    if (!now || before === undefined || before !== account.session) return
    if (now.hh_session?.id === before?.id) account.session = now.hh_session ?? null
    else announceHhSwitch(now.hh_session?.id ?? null)
  }

  // When the page opens again, the account is already known. Restore the review at once, so that the form doesn't
  // appear first.
  if (isAnalysisScopeActive(roastDrafts.scope) && settingsQuery.data.value) {
    page.scope = roastDrafts.scope
    bringBack(settingsQuery.data.value)
  }
  onMounted(enter)
  useReconnect(() => {
    if (isIncomplete && !review.isStreaming) void loadAgain(false)
  })
  useRefetchOnReturn(checkAccount)
  onScopeDispose(
    onServerStateEvent((event) => {
      if (event !== 'session-reset' && event !== 'hh-session-switched') return
      if (event === 'hh-session-switched' && account.session) {
        useToast().info(
          t('Теперь активен другой аккаунт HH. Тексты и разбор прежнего вернутся вместе с ним.'),
          { duration: 8000 },
        )
      }
      review.forget()
      page.scope = null
      page.selectedResume = null
      account.session = undefined
      if (event === 'hh-session-switched') void enter()
      else restoringAnalysis.value = false
    }),
  )

  return reactive({
    dashRetrying: readonly(dashRetrying),
    retryDashboard: () => loadAgain(true),
    onResumePicked,
  })
}
