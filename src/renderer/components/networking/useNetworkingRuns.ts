import { computed, onScopeDispose, reactive, ref } from 'vue'
import { useRoute } from 'vue-router'
import type { NetworkingParams, SidecarStreamEvent } from '@/lib/SidecarClient'
import { isTaskRetryable, taskNeedsAttention, useRunStore } from '@/stores/run'
import { useSerialPoll } from '@shared/composables/useSerialPoll'
import { EXECUTABLE } from './contactStages'
import type { NetworkingQueue } from './useNetworkingQueue'

export type NetworkingRuns = ReturnType<typeof useNetworkingRuns>

const SIGN_IN_POLL_MS = 3000
const ENDED_TASK_STATES = ['completed', 'failed', 'cancelled', 'interrupted', 'needs_attention']

const changesQueue = (event: SidecarStreamEvent) =>
  event.type === 'task_update'
    ? event.task?.kind === 'networking' && ENDED_TASK_STATES.includes(event.task.state ?? '')
    : event.type === 'run_finished' && !event.task_id

/** Starts networking runs: searches for people, and runs that write to them. Reloads the queue after each. */
export function useNetworkingRuns(queue: NetworkingQueue) {
  const store = useRunStore()
  const { query } = useRoute()
  const textOf = (key: string) => (typeof query[key] === 'string' ? query[key] : '')

  const preset = ref<'cold_recruiter' | 'dream_company'>('cold_recruiter')
  const company = ref(textOf('company'))
  const role = ref(textOf('role') || 'Recruiter')
  const limit = ref<number | null>(10)
  const dryRun = ref(true)
  /** The vacancy whose recruiter is wanted, if the page was opened for one. */
  const vacancyTitle = textOf('vacancy_title')
  const vacancyUrl = textOf('vacancy_url')
  const isPostApply = vacancyTitle !== ''

  /** A run without a task occupies the sidecar: a review, or any run of an old sidecar. */
  const legacyGlobalBusy = computed(() => store.running && !store.hasScheduledTasks)
  const legacyNetworkingActive = computed(
    () => store.running && store.runKind === 'networking' && !store.networkingTaskRunning,
  )
  const isRunning = computed(() => store.networkingTaskRunning || legacyNetworkingActive.value)

  /** A run is in progress or waits in the queue. */
  const isPlanned = computed(() => isRunning.value || store.queuedNetworkingTasks.length > 0)

  const hasEndedBadly = computed(
    () => store.networkingFocusTask !== null && isTaskRetryable(store.networkingFocusTask),
  )
  /**
   * The tasks need the user: a run waits for them, the last one can be repeated, or it reached a limit. Before anybody
   * is in the queue, a run in progress is news, too; later it would move the cards away from the pointer.
   */
  const hasTaskNews = computed(() => {
    const task = store.networkingFocusTask
    if (!task) return false
    // The user stopped it, and knows.
    if (task.state === 'cancelled') return false
    const isFirst = isPlanned.value && queue.contacts.length === 0
    return isFirst || hasEndedBadly.value || taskNeedsAttention(task) || Boolean(task.error)
  })

  /** The store knows the session as it was when it connected. The user may have signed in since. */
  const isSessionChecked = ref(false)
  async function checkSession(): Promise<void> {
    const client = await store.init()
    const health = await client?.health().catch(() => null)
    if (!health || disposed) return
    store.state.linkedinAvailable = health.linkedin_session === 'saved'
    isSessionChecked.value = true
  }
  const needsSignIn = computed(() => isSessionChecked.value && !store.linkedinAvailable)
  // The user signs in through Home, in a window of the sidecar, and may be here before that has ended.
  useSerialPoll(
    async () => {
      if (needsSignIn.value) await checkSession()
      return false
    },
    { intervalMs: SIGN_IN_POLL_MS, immediate: false },
  ).start()

  const canStart = computed(() => !store.starting && !legacyGlobalBusy.value && store.linkedinAvailable)
  const canDiscover = computed(() => {
    const isTargeted = company.value.trim() || (preset.value !== 'dream_company' && role.value.trim())
    return canStart.value && Boolean(isTargeted)
  })
  const hasExecutableWork = computed(() => queue.contacts.some(({ status }) => EXECUTABLE.includes(status)))
  const canExecute = computed(() => canStart.value && !queue.hasPendingChanges && hasExecutableWork.value)

  async function start(params: NetworkingParams): Promise<void> {
    // It may have been refused because the session has ended.
    if (!(await store.startNetworking(params))) void checkSession()
  }

  async function discover(): Promise<void> {
    if (!canDiscover.value) return
    await start({
      mode: 'discover',
      company: company.value.trim(),
      role: role.value.trim(),
      limit: limit.value ?? '',
      sequence: isPostApply ? 'after_apply' : preset.value,
      vacancy_title: vacancyTitle,
      vacancy_url: vacancyUrl,
    })
  }

  async function execute(): Promise<void> {
    if (canExecute.value) await start({ mode: 'execute', dry_run: dryRun.value })
  }

  const result = computed(() => {
    // A run that broke off isn't called finished: its task says how far it got.
    if (hasEndedBadly.value) return null
    if (store.hasManagedNetworkingTasks) return store.networkingTaskResult
    return store.runKind === 'networking' ? store.result : null
  })
  /** What a run of an old sidecar, which has no tasks, reports. */
  const legacyLines = computed(() =>
    store.runKind === 'networking' && !store.hasManagedNetworkingTasks ? store.logLines : [],
  )

  let stopListening: (() => void) | undefined
  let disposed = false
  void checkSession()
  void queue.reloadQueue().then(() => {
    if (disposed) return
    stopListening = store.onEvent((event) => {
      if (!changesQueue(event)) return
      void queue.reloadQueue()
      void checkSession()
    })
  })
  onScopeDispose(() => {
    disposed = true
    stopListening?.()
  })

  return reactive({
    preset,
    company,
    role,
    limit,
    dryRun,
    vacancyTitle,
    isPostApply,
    legacyGlobalBusy,
    legacyNetworkingActive,
    isRunning,
    isPlanned,
    hasTaskNews,
    needsSignIn,
    canDiscover,
    hasExecutableWork,
    canExecute,
    discover,
    execute,
    result,
    legacyLines,
  })
}
