import { computed, reactive, ref, watch } from 'vue'
import type {
  HhAccount,
  PlatformKey,
  ReviewItem,
  ReviewPhase,
  RunProgressEvent,
  SidecarTask,
} from '@/lib/SidecarClient'
import { sessionRecord } from '@shared/lib/sessionRecord'
import { logLine, taskById, taskLogs, tasks } from './taskMirror'
import {
  isTaskActive,
  type LiveStats,
  liveStatsOf,
  resultOf,
  type RunResult,
  type TaskLogLine,
  taskStartedAt,
} from './taskModel'

/**
 * The single run that the sidecar had before the task scheduler. Reviews still use it. While tasks run, one of them
 * is copied into this state, for components that show a single run.
 */

export interface ReviewQueue {
  state: ReviewPhase
  items: ReviewItem[]
  /** The ids of the vacancies to which the user doesn't want to apply. */
  unticked: string[]
  message: string
  found: number
  error: string | null
  platform: PlatformKey
  /** The HH account that was active when the search began; undefined if the window was reloaded before its end. */
  hhAccount?: HhAccount['id']
  /** A LinkedIn search for a check that sends nothing. */
  checkMode?: boolean
  /** The sidecar has accepted the search. */
  accepted?: boolean
  /** The user has ended the search early. */
  stopped?: boolean
}

export interface LegacyRunState {
  running: boolean
  starting: boolean
  stopping: boolean
  /** Per cent. */
  progress: number
  stateLabel: string
  logLines: TaskLogLine[]
  liveStats: LiveStats | null
  /** The result of a copied task, or whatever the sidecar sent for the single run. */
  result: Partial<RunResult> | null
  captchaVisible: boolean
  manualSubmitVisible: boolean
  manualSubmitMessage: string
  /** There is no connection to the sidecar. */
  connectionLost: boolean
  platform: PlatformKey
  startedAtMs: number | null
  review: ReviewQueue
  runKind: SidecarTask['kind'] | null
  linkedinAvailable: boolean
  avitoAvailable: boolean
}

export const freshReviewState = (): ReviewQueue => ({
  state: 'idle',
  items: [],
  unticked: [],
  message: '',
  found: 0,
  error: null,
  platform: 'hh',
})

const freshState = (): LegacyRunState => ({
  running: false,
  starting: false,
  stopping: false,
  progress: 0,
  stateLabel: '',
  logLines: [],
  liveStats: null,
  result: null,
  captchaVisible: false,
  manualSubmitVisible: false,
  manualSubmitMessage: '',
  connectionLost: false,
  platform: 'hh',
  startedAtMs: null,
  review: freshReviewState(),
  runKind: null,
  linkedinAvailable: false,
  avitoAvailable: false,
})

export const state = reactive(freshState())

const mirroredManagedTaskId = ref<string | null>(null)
let endedRuns = 0

/** True while the single run is in progress, not a task. */
export const legacyRunActive = computed(() => state.running && mirroredManagedTaskId.value === null)

export function resetRunChannel(): void {
  mirroredManagedTaskId.value = null
  Object.assign(state, freshState())
}

/** Copies an active task into the state: the preferred one, else the first. */
export function syncLegacyTaskState(preferredId?: string): void {
  const preferred = preferredId === undefined ? undefined : taskById(preferredId)
  const task = preferred && isTaskActive(preferred) ? preferred : tasks.value.find(isTaskActive)
  if (!task) {
    if (mirroredManagedTaskId.value !== null) state.running = state.stopping = false
    mirroredManagedTaskId.value = null
    return
  }
  mirroredManagedTaskId.value = task.task_id
  Object.assign(state, {
    runKind: task.kind === 'networking' ? 'networking' : 'apply',
    running: true,
    stopping: task.state === 'cancelling',
    platform: task.platform,
    progress: task.progress,
    stateLabel: task.state_label ?? task.state,
    liveStats: liveStatsOf(task.stats),
    result: resultOf(task.result),
    logLines: taskLogs[task.task_id] ?? [],
    startedAtMs: taskStartedAt(task) ?? state.startedAtMs ?? Date.now(),
  } satisfies Partial<LegacyRunState>)
}

/** Resets the state for a new run. */
export function resetChannel(runKind: SidecarTask['kind'], platform: PlatformKey): void {
  Object.assign(state, {
    result: null,
    logLines: [],
    liveStats: null,
    progress: 0,
    stateLabel: '',
    captchaVisible: false,
    stopping: false,
    startedAtMs: null,
    runKind,
    platform,
  } satisfies Partial<LegacyRunState>)
}

export function markRunning(): void {
  state.running = true
  state.startedAtMs ??= Date.now()
}

const SEEN_FIELDS = [
  'platform',
  'runKind',
  'startedAtMs',
  'progress',
  'stateLabel',
  'liveStats',
  'captchaVisible',
  'manualSubmitVisible',
  'manualSubmitMessage',
] as const

/**
 * The single run as the window last saw it. After a reload of the window or an expired session, the sidecar tells only
 * that it is running. Its next event may take minutes, or wait for the user to solve a captcha.
 */
export const seenRun = sessionRecord<Partial<LegacyRunState>>('zelvora_single_run')
watch(
  () => legacyRunActive.value && Object.fromEntries(SEEN_FIELDS.map((field) => [field, state[field]])),
  (run) => {
    if (run) seenRun.write(run)
  },
)

/** Shows the run that the sidecar reports. */
export function findRun(): void {
  if (!state.running) Object.assign(state, seenRun.read())
  markRunning()
}

/**
 * Returns a check that becomes true when a run ends. The end of a short run may be reported before its start is
 * answered.
 */
export function watchRunEnd(): () => boolean {
  const before = endedRuns
  return () => endedRuns !== before
}

export function endRun(): void {
  seenRun.clear()
  state.running = state.stopping = state.captchaVisible = state.manualSubmitVisible = false
}

/** Handles a progress or end event of the single run. */
export function applyRunProgress(event: RunProgressEvent): void {
  const { message = '', state: label = '' } = event
  // Creates a new array, because the current one may be a task's log.
  if (message) state.logLines = [...state.logLines, logLine(label, message)]
  if (event.stats) state.liveStats = liveStatsOf(event.stats)
  if (typeof event.progress === 'number') state.progress = event.progress
  state.stateLabel = label
  state.connectionLost = false

  if (event.type === 'progress' && !state.running) markRunning()
  if (label === 'captcha' || /капч/i.test(message)) state.captchaVisible = true
  else if (event.type === 'progress') state.captchaVisible = state.manualSubmitVisible = false

  if (event.type === 'run_finished') {
    endedRuns++
    endRun()
    state.result = event.result ?? null
  }
}
