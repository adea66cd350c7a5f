import { onMounted, reactive, readonly, ref, watch } from 'vue'
import type { DashboardSummary } from '@shared/api'
import { useHhSwitch } from '@shared/composables/useHhSwitch'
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
import { waitAtMost } from '@shared/utils/waitAtMost'
import type { LaunchState } from './launchState'
import type { LaunchAccount } from './useLaunchAccount'
import type { LaunchResumes } from './useLaunchResumes'
import type { LaunchSettings } from './useLaunchSettings'

const NOT_LOADED = 'Не удалось загрузить данные. Проверь соединение.'
/**
 * The page waits that long for the blacklist after the settings, so that usually both appear together and its label among
 * the filters doesn't push the form down.
 */
const BLACKLIST_WAIT_MS = 1500
const SWITCHED_WITH_EDITS =
  'Аккаунт HH сменился в другом окне — загрузили настройки откликов этого аккаунта. Несохранённые правки прежнего аккаунта не применены.'

interface Parts {
  account: LaunchAccount
  settings: LaunchSettings
  resumes: LaunchResumes
}

/**
 * Loads the data of the launch page and keeps it up to date. Filters, resumes and limits belong to an HH account, so
 * everything is reloaded when another one becomes active.
 */
export function useLaunchLoad(page: LaunchState, { account, settings, resumes }: Parts) {
  const latest = useLatest(() => page.generation)
  const toast = useToast()
  const loading = ref(true)
  /** Loading the dashboard has failed, and there is no older one to show. */
  const failed = ref(false)
  const retrying = ref(false)
  /** Unsaved changes were dropped because another HH account became active, and the user hasn't been told yet. */
  let droppedEdits = false

  /**
   * Loads everything. Returns false if another load was started meanwhile. A `silent` load leaves the form on the page: its
   * user may be typing.
   */
  async function loadAll({ silent = false } = {}): Promise<boolean> {
    page.generation++
    const isCurrent = latest.capture()
    const forgetFailure = () => {
      failed.value = false
      page.error = ''
    }
    loading.value = !silent
    if (!silent) forgetFailure()
    settings.beginLoad()
    resumes.reset()
    const statusRead = readApplyStatusSnapshot().catch(() => null)
    // If a run has ended while another page was open, its status marks the stored dashboard as out of date.
    const dashboardRead = applyActive.value
      ? statusRead.then(() => dashboardQuery.ensure())
      : dashboardQuery.ensure()
    const [dashboard, status, saved] = await Promise.all([
      dashboardRead.catch(() => null),
      statusRead,
      readSettings(isCurrent).catch(() => null),
    ])
    if (!isCurrent()) return false
    if (silent) forgetFailure()
    try {
      if (dashboard) account.dashboard = dashboard
      if (isTaskAlive(status?.state)) page.taskActive = true
      settings.show(saved)
      if (!account.dashboard) fail(NOT_LOADED)
      if (account.session?.is_valid) void resumes.load()
    } catch (failure) {
      // The answer doesn't have the expected form.
      fail(failureText(failure, t('Ошибка загрузки')))
      if (!settings.ready) settings.show(null)
    }
    loading.value = false
    return true
  }

  async function readSettings(isCurrent: () => boolean) {
    const saved = await settingsQuery.ensure()
    if (isCurrent()) await waitAtMost(BLACKLIST_WAIT_MS, settings.readBlacklist(saved))
    return saved
  }

  function fail(message: string): void {
    page.error = message
    failed.value = true
  }

  /**
   * Loads again after a failure. If the settings had loaded, only the dashboard is requested, so that the user's
   * unsaved changes stay.
   */
  async function retry(options?: { silent: boolean }): Promise<void> {
    if (!settings.ready) return void (await loadAll(options))
    if (retrying.value) return
    retrying.value = true
    await refreshDashboard()
    retrying.value = false
  }

  /** Returns false if the request failed, or if the dashboard is about another HH account. */
  async function refreshDashboard(): Promise<boolean> {
    const isCurrent = latest.capture()
    const answer = await dashboardQuery.refresh().catch(() => null)
    return answer !== null && isCurrent() && take(answer)
  }

  /** Shows a new dashboard. Returns false if it is about another HH account; then everything is reloaded. */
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

  /** Updates the page without a loading indicator. If a request fails, the old data stays. */
  async function refresh(): Promise<void> {
    const isCurrent = latest.capture()
    const [, status] = await Promise.all([refreshDashboard(), readApplyStatusSnapshot().catch(() => null)])
    if (isCurrent() && isTaskAlive(status?.state)) page.taskActive = true
  }

  /**
   * Reloads everything because another HH account has become active. Unsaved changes of the filters are dropped,
   * because they were meant for the old account. Texts that the user has typed are kept. If accounts are switched
   * several times, the last one counts.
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
  useHhSwitch(reloadForAccount)
  // Runs can also be started by a schedule, on the website or on a phone.
  watch(applyActive, (active) => {
    if (active) page.taskActive = true
  })
  useReconnect(async () => {
    if (failed.value) await retry({ silent: true })
    else if (settings.hydration === 'error') await settings.retry()
  })
  useRefetchOnReturn(refresh)

  // When the limit of applications is reached, the server says when it will accept the next one. Ask it then how many
  // are possible.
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
    retry,
    refresh,
    refreshDashboard,
  })
}

export type LaunchLoad = ReturnType<typeof useLaunchLoad>
