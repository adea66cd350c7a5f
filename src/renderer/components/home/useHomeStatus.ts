import { onMounted, onScopeDispose, reactive, type Ref, ref, shallowRef, watch } from 'vue'
import { type AgentSession, getAgentSession, getDashboard, getLimits } from '@/lib/agentApi'
import { withActiveHhAccount } from '@/lib/hhAccounts'
import type { HhAccount, SidecarClient, SidecarHealth } from '@/lib/SidecarClient'
import { useRunStore } from '@/stores/run'
import type { DashboardSummary, LimitsSummary } from '@shared/api'
import { useLatest } from '@shared/composables/useLatest'
import { catchUpWithSignIn } from './sessionExpiry'

const SERVICE_TIMEOUT_MS = 10_000

export type HomeStatus = ReturnType<typeof useHomeStatus>

/**
 * What home knows of this computer and of the service. The page waits for the sidecar alone: the service's numbers
 * come when they come, or not at all.
 */
export function useHomeStatus() {
  const store = useRunStore()
  const latest = useLatest()
  const latestNumbers = useLatest()

  const loading = ref(true)
  const failed = ref(false)
  const health = shallowRef<SidecarHealth | null>(null)
  const hhAccounts = shallowRef<HhAccount[]>([])
  const numbersLoading = ref(true)
  const session = shallowRef<AgentSession | null>(null)
  const dashboard = shallowRef<DashboardSummary | null>(null)
  const limits = shallowRef<LimitsSummary | null>(null)
  let ownChanges = 0

  /** A `silent` load leaves the page as it is until the answers are there. */
  async function loadStatus({ silent = false } = {}): Promise<void> {
    const isCurrent = latest.begin()
    if (!silent) loading.value = true
    failed.value = false
    try {
      const client = await store.init()
      if (!isCurrent()) return
      if (!client) throw new Error('no sidecar')
      void loadNumbers()
      const answers = await readSidecar(client)
      if (isCurrent()) [health.value, hhAccounts.value] = answers
    } catch {
      if (isCurrent()) failed.value = true
    } finally {
      if (isCurrent()) loading.value = false
    }
  }

  /** What the page has changed meanwhile is newer than the answers: then they are asked for again. */
  async function readSidecar(client: SidecarClient): Promise<[SidecarHealth, HhAccount[]]> {
    for (;;) {
      const before = ownChanges
      const [now, accounts] = await Promise.all([
        client.health(),
        client.hhAccounts().catch(() => []),
        catchUpWithSignIn(client),
      ])
      if (before === ownChanges) return [now, accounts]
    }
  }

  async function loadNumbers(): Promise<void> {
    const isCurrent = latestNumbers.begin()
    const init = { signal: AbortSignal.timeout(SERVICE_TIMEOUT_MS) }
    const take = async <T>(target: Ref<T | null>, answer: Promise<T>) => {
      const value = await answer.catch(() => null)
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
    ownChanges++
    if (health.value) health.value = { ...health.value, chromium }
  }

  function setActiveHhAccount(id: HhAccount['id']): void {
    ownChanges++
    hhAccounts.value = withActiveHhAccount(hhAccounts.value, id)
  }

  watch(
    () => store.state.connectionLost,
    (lost) => {
      if (!lost) void loadStatus({ silent: true })
    },
  )
  onMounted(() => {
    void loadStatus()
    // After the load has begun: the run store must hear of a new sidecar before this page asks for it.
    const stop = window.desktop?.onSidecarEvent(({ state }) => {
      if (state === 'ready' && failed.value) void loadStatus()
    })
    if (stop) onScopeDispose(stop)
  })

  return reactive({
    loading,
    failed,
    health,
    hhAccounts,
    numbersLoading,
    session,
    dashboard,
    limits,
    loadStatus,
    setChromium,
    setActiveHhAccount,
  })
}
