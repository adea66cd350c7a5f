import { computed, onMounted, onScopeDispose, reactive, type Ref, ref, shallowRef, watch } from 'vue'
import { useTaskCounts } from '@/components/tasks/useTaskCounts'
import { type AgentSession, getAgentSession, getDashboard, getLimits } from '@/lib/agentApi'
import { withActiveHhAccount } from '@/lib/hhAccounts'
import type { HhAccount, SidecarHealth } from '@/lib/SidecarClient'
import { useRunStore } from '@/stores/run'
import type { DashboardSummary, LimitsSummary } from '@shared/api'
import { useLatest } from '@shared/composables/useLatest'
import { useLoad } from '@shared/composables/useLoad'
import { useMinuteClock } from '@shared/composables/useMinuteClock'
import { useReconnect } from '@shared/composables/useReconnect'
import { useRefetchOnReturn } from '@shared/composables/useRefetchOnReturn'

const SERVICE_TIMEOUT_MS = 10_000

export type HomeStatus = ReturnType<typeof useHomeStatus>

/**
 * The data of the home page. The page waits only for the sidecar; the numbers of the service appear later or not at
 * all.
 */
export function useHomeStatus() {
  const store = useRunStore()
  const latestNumbers = useLatest()

  const sidecar = useLoad(readSidecar, () => 'no sidecar')
  const numbersLoading = ref(true)
  const session = shallowRef<AgentSession | null>(null)
  const dashboard = shallowRef<DashboardSummary | null>(null)
  const limits = shallowRef<LimitsSummary | null>(null)

  /** A `silent` load shows no loading state. */
  function loadStatus({ silent = false } = {}): Promise<boolean> {
    return silent ? sidecar.refresh({ tellFailure: true }) : sidecar.load()
  }

  async function readSidecar(): Promise<{ health: SidecarHealth; hhAccounts: HhAccount[] }> {
    const client = await store.init()
    if (!client) {
      numbersLoading.value = false
      throw new Error('no sidecar')
    }
    void loadNumbers()
    const [health, hhAccounts] = await Promise.all([client.health(), client.hhAccounts().catch(() => [])])
    return { health, hhAccounts }
  }

  async function loadNumbers(): Promise<void> {
    const isCurrent = latestNumbers.begin()
    const init = { signal: AbortSignal.timeout(SERVICE_TIMEOUT_MS) }
    // After a failure the last numbers stay. Right after the computer has slept, there is no connection yet.
    const take = async <T>(target: Ref<T | null>, answer: Promise<T>) => {
      const value = await answer.catch(() => target.value)
      if (isCurrent()) target.value = value
    }
    await Promise.all([
      take(session, getAgentSession('hh', init)),
      take(dashboard, getDashboard(init)),
      take(limits, getLimits(init)),
    ])
    if (isCurrent()) numbersLoading.value = false
  }

  function setChromium(chromium: string | undefined): void {
    sidecar.update((shown) => ({ ...shown, health: { ...shown.health, chromium } }))
  }

  function setActiveHhAccount(id: HhAccount['id']): void {
    sidecar.update((shown) => ({ ...shown, hhAccounts: withActiveHhAccount(shown.hhAccounts, id) }))
  }

  watch(
    () => store.state.connectionLost,
    (lost) => {
      if (!lost) void loadStatus({ silent: true })
    },
  )
  watch(useTaskCounts().active, (running, before) => {
    if (running < before) void loadNumbers()
  })
  useReconnect(loadNumbers)
  // The user may have added a resume on the website.
  const onFocus = () => {
    if (session.value?.has_resume === false) void loadNumbers()
  }
  window.addEventListener('focus', onFocus)
  onScopeDispose(() => window.removeEventListener('focus', onFocus))
  // The window may stay open overnight, and then "today" is another day.
  const now = useMinuteClock()
  watch(
    () => new Date(now.value).getDate(),
    () => void loadNumbers(),
  )
  useRefetchOnReturn(loadNumbers)

  onMounted(() => {
    void loadStatus()
    // Subscribed after the load has started, so that the run store hears of a new sidecar first.
    const stop = window.desktop?.onSidecarEvent(({ state }) => {
      if (state === 'ready' && sidecar.error) void loadStatus()
    })
    if (stop) onScopeDispose(stop)
  })

  return reactive({
    loading: computed(() => sidecar.loading),
    failed: computed(() => sidecar.error !== '' || store.sidecarAway),
    health: computed(() => sidecar.data?.health ?? null),
    hhAccounts: computed(() => sidecar.data?.hhAccounts ?? []),
    numbersLoading,
    session,
    dashboard,
    limits,
    loadStatus,
    setChromium,
    setActiveHhAccount,
  })
}
