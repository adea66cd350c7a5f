import { onMounted, onScopeDispose, reactive, readonly, ref, watch } from 'vue'
import type { DashboardSummary } from '@shared/api'
import { useLatest } from '@shared/composables/useLatest'
import { useReconnect } from '@shared/composables/useReconnect'
import { useRefetchOnReturn } from '@shared/composables/useRefetchOnReturn'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { isTaskAlive } from '@shared/lib/applyState'
import { applyActive, ensureApplyStatusPolling, readApplyStatusSnapshot } from '@shared/lib/applyStatusStore'
import { failureText } from '@shared/lib/failureText'
import { lookForHhSwitch } from '@shared/lib/requireHhAccount'
import { dashboardQuery, settingsQuery } from '@shared/lib/serverQueries'
import { onServerStateEvent } from '@shared/lib/serverStateBus'
import type { LaunchState } from './launchState'
import type { LaunchAccount } from './useLaunchAccount'
import type { LaunchResumes } from './useLaunchResumes'
import type { LaunchSettings } from './useLaunchSettings'

const NOT_LOADED = 'Не удалось загрузить данные. Проверь соединение.'
const SWITCHED_WITH_EDITS =
  'Аккаунт HH сменился в другом окне — загрузили настройки откликов этого аккаунта. Несохранённые правки прежнего аккаунта не применены.'

interface Parts {
  account: LaunchAccount
  settings: LaunchSettings
  resumes: LaunchResumes
}

/**
 * Loads the launch page and keeps it up to date. When another HH account becomes active, everything is loaded anew, since
 * filters, resumes and limits belong to an account.
 */
export function useLaunchLoad(page: LaunchState, { account, settings, resumes }: Parts) {
  const latest = useLatest(() => page.generation)
  const toast = useToast()
  const loading = ref(true)
  /** The dashboard couldn't be read, and there is none to show. */
  const failed = ref(false)
  const retrying = ref(false)
  /** Edits of a former account's settings were dropped, and the page hasn't said so yet. */
  let droppedEdits = false

  /** Returns false when a newer load took over. */
  async function loadAll(): Promise<boolean> {
    page.generation++
    const isCurrent = latest.capture()
    loading.value = true
    failed.value = false
    page.error = ''
    settings.beginLoad()
    resumes.reset()
    const [dashboard, status, saved] = await Promise.all([
      dashboardQuery.ensure().catch(() => null),
      readApplyStatusSnapshot().catch(() => null),
      settingsQuery.ensure().catch(() => null),
    ])
    if (!isCurrent()) return false
    try {
      if (dashboard) account.dashboard = dashboard
      if (isTaskAlive(status?.state)) page.taskActive = true
      settings.show(saved)
      if (!account.dashboard) fail(NOT_LOADED)
      if (account.session?.is_valid) void resumes.load()
    } catch (failure) {
      // An answer of another shape than expected.
      fail(failureText(failure, t('Ошибка загрузки')))
      if (!settings.ready) settings.show(null)
    }
    loading.value = false
    return true
  }

  function fail(message: string): void {
    page.error = message
    failed.value = true
  }

  /** After a failed load. Settings that were read stay as they are, and so does what the user has changed in them. */
  async function retry(): Promise<void> {
    if (!settings.ready) return void (await loadAll())
    if (retrying.value) return
    retrying.value = true
    await refreshDashboard()
    retrying.value = false
  }

  /** Returns false when the dashboard couldn't be read, or when it shows that another account is active. */
  async function refreshDashboard(): Promise<boolean> {
    const isCurrent = latest.capture()
    const answer = await dashboardQuery.refresh().catch(() => null)
    return answer !== null && isCurrent() && take(answer)
  }

  /** Shows a newer dashboard. Returns false when it belongs to another account. */
  function take(answer: DashboardSummary): boolean {
    const { dashboard: before, session } = account
    account.dashboard = answer
    const { session: now } = account
    if (failed.value) {
      failed.value = false
      page.error = ''
    }
    if (before && session?.id !== now?.id) {
      void lookForHhSwitch()
      return false
    }
    if (Boolean(session?.is_valid) !== Boolean(now?.is_valid)) {
      resumes.reset()
      if (now?.is_valid) void resumes.retry()
    }
    return true
  }

  /** In the background: what is shown stays until the answers are there, and after a failure. */
  async function refresh(): Promise<void> {
    const isCurrent = latest.capture()
    const [, status] = await Promise.all([refreshDashboard(), readApplyStatusSnapshot().catch(() => null)])
    if (isCurrent() && isTaskAlive(status?.state)) page.taskActive = true
  }

  /**
   * Another HH account is active. Edits of the former account's filters are dropped, and never saved to the new one; texts
   * that the user has typed stay. The latest of several switches counts.
   */
  async function reloadForAccount(): Promise<void> {
    droppedEdits ||= settings.record.hasAccountEdits()
    const { error } = page
    page.taskActive = false
    account.dashboard = null
    if (!(await loadAll())) return
    if (settings.ready) tellSwitch()
    page.error ||= error
    droppedEdits = false
  }

  function tellSwitch(): void {
    const texts = settings.record.dirty ? ` ${t('Твои тексты на месте, но ещё не сохранены.')}` : ''
    if (droppedEdits) page.error = t(SWITCHED_WITH_EDITS) + texts
    else if (!page.error)
      toast.info(t('Теперь активен другой аккаунт HH — загрузили его настройки откликов.') + texts)
  }

  onMounted(() => {
    ensureApplyStatusPolling()
    return loadAll()
  })
  onScopeDispose(
    onServerStateEvent((event) => {
      if (event === 'hh-session-switched') void reloadForAccount()
    }),
  )
  // A run can also begin by its schedule, on the website or on a phone.
  watch(applyActive, (active) => {
    if (active) page.taskActive = true
  })
  useReconnect(() => {
    if (failed.value) void retry()
  })
  useRefetchOnReturn(refresh)

  // A spent budget frees its first place at a known time, but only the server can say how many.
  let resetSeen: string | null | undefined
  watch(
    () => account.now,
    (now) => {
      const resetAt = account.budget?.reset_at
      if (!account.budgetSpent || !resetAt || resetAt === resetSeen || Date.parse(resetAt) > now) return
      resetSeen = resetAt
      void refreshDashboard()
    },
  )

  return reactive({
    loading: readonly(loading),
    failed: readonly(failed),
    retrying: readonly(retrying),
    loadAll,
    retry,
    refresh,
    refreshDashboard,
  })
}

export type LaunchLoad = ReturnType<typeof useLaunchLoad>
