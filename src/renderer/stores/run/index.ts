export type { StartResult } from './applyRuns'
export {
  DEFAULT_AVITO_FILTERS,
  DEFAULT_FILTERS,
  DEFAULT_LINKEDIN_FILTERS,
  type ExternalApply,
  type LaunchForm,
} from './launchInputs'
export type { Letter } from './letterDrafts'
export type { LegacyRunState, ReviewQueue } from './runChannel'
export type { ScheduleDraft } from './scheduleDraft'
export type { TaskAction } from './taskMirror'
export {
  isFinishedTask,
  isTaskActive,
  isTaskQueued,
  isTaskRecovered,
  isTaskRetryable,
  latestTask,
  taskCreatedTime,
  taskNeedsAttention,
  type LiveStats,
  type RunResult,
  type TaskLogLine,
} from './taskModel'
export { resetRunStore, useRunStore } from './useRunStore'
