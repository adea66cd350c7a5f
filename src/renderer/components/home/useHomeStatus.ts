import { computed, onMounted, onScopeDispose, reactive, watch } from 'vue'
import { useTaskCounts } from '@/components/tasks/useTaskCounts'
import { boardSignIn } from '@/lib/boardSignIn'
import { useRunStore } from '@/stores/run'
import { api } from '@shared/api'
import { useLoad } from '@shared/composables/useLoad'
import { useReconnect } from '@shared/composables/useReconnect'
import { useRefetchOnReturn } from '@shared/composables/useRefetchOnReturn'
import { applyActive, ensureApplyStatusPolling } from '@shared/lib/applyStatusStore'

/** The page shows outlines until then. */
const SERVICE_LIMIT = { timeoutMs: 10_000 }

export type HomeStatus = ReturnType<typeof useHomeStatus>

/**
 * The data of the home page. The page waits only for the sidecar; the numbers of the service appear later or not at
 * all.
 */
export function useHomeStatus() {
  const store = useRunStore()

  const sidecar = useLoad(readSidecar, () => 'no sidecar')
  // After a failure the last numbers stay. Right after the computer has slept, there is no connection yet.
  const ofService = <T>(read: () => Promise<T>) => useLoad(read, () => 'no answer', { perHhAccount: true })
  const session = ofService(() => api.getAgentSession('hh', SERVICE_LIMIT))
  const dashboard = ofService(() => api.getDashboard(SERVICE_LIMIT))
  const limits = ofService(() => api.getLimits(SERVICE_LIMIT))

  /** A `silent` load shows no loading state. */
  function loadStatus({ silent = false } = {}): Promise<boolean> {
    return silent ? sidecar.refresh({ tellFailure: true }) : sidecar.load()
  }

  async function readSidecar() {
    const client = await store.init()
    if (!client) throw new Error('no sidecar')
    loadNumbers()
    const [health] = await Promise.all([client.health(), store.refreshHhAccounts()])
    return health
  }

  function loadNumbers(): void {
    for (const numbers of [session, dashboard, limits]) void numbers.refresh()
  }

  function setChromium(chromium: string | undefined): void {
    sidecar.update((health) => ({ ...health, chromium }))
  }

  watch(
    () => store.state.connectionLost,
    (lost) => {
      if (!lost) void loadStatus({ silent: true })
    },
  )
  watch(
    () => boardSignIn.pending,
    (platform) => {
      if (!platform) void loadStatus({ silent: true })
    },
  )
  // Runs on this computer, and the one on the server.
  watch([useTaskCounts().active, applyActive], ([running, onServer], [before, wasOnServer]) => {
    if (running < before || (wasOnServer && !onServer)) loadNumbers()
  })
  ensureApplyStatusPolling()
  useReconnect((isBack) => {
    if (isBack) loadNumbers()
  })
  // The user may have added a resume on the website.
  const onFocus = () => {
    if (session.data?.has_resume === false) loadNumbers()
  }
  window.addEventListener('focus', onFocus)
  onScopeDispose(() => window.removeEventListener('focus', onFocus))
  useRefetchOnReturn(loadNumbers)

  onMounted(() => {
    void loadStatus()
    // Subscribed after the load has started, so that the run store hears of a new sidecar first.
    const stop = window.desktop?.onSidecarEvent(({ state }) => {
      if (state === 'ready' && sidecar.error) void loadStatus()
    })
    if (stop) onScopeDispose(stop)
  })

  const failed = computed(() => sidecar.error !== '' || store.sidecarAway)

  return reactive({
    loading: computed(() => sidecar.loading),
    failed,
    health: computed(() => sidecar.data),
    numbersLoading: computed(() => !failed.value && dashboard.loading),
    session: computed(() => session.data),
    dashboard: computed(() => dashboard.data),
    limits: computed(() => limits.data),
    loadStatus,
    setChromium,
  })
}
