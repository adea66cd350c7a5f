/*
 * Takes each event from the sidecar's stream, passes it to the registered listeners and then
 * applies it to the stores. An event with a task id changes the task mirror first, after which an
 * active task is copied from there into the single-run state. Progress, end and attention events
 * without a task id change that state directly. Session events lead to a check of the sign-in, and
 * review events update the review queue.
 */
import type { RunAttentionEvent, RunProgressEvent, SidecarStreamEvent } from '@/lib/SidecarClient'
import { t } from '@shared/i18n'
import { reportCaughtError } from '@shared/lib/errorHandling'
import { checkAuthSession } from './connection'
import { refreshReviewQueue } from './reviewQueue'
import { applyRunProgress, state, syncLegacyTaskState } from './runChannel'
import { appendTaskLog, patchTask, taskById, upsertTask } from './taskMirror'
import { refreshTasks } from './taskRequests'

type Listener = (event: SidecarStreamEvent) => void

const listeners = new Set<{ listener: Listener }>()

/** Calls the listener with every event, before the store handles it. Returns a function that ends that. */
export function onEvent(listener: Listener): () => void {
  // The wrapper gives each registration its own identity: a function registered twice is called
  // twice, and each returned function removes only its own entry.
  const entry = { listener }
  listeners.add(entry)
  return () => void listeners.delete(entry)
}

export function removeEventListeners(): void {
  listeners.clear()
}

export function onSidecarEvent(event: SidecarStreamEvent): void {
  // Loops over a copy, so a listener added during the loop first hears the next event.
  for (const { listener } of [...listeners]) {
    try {
      listener(event)
    } catch (error) {
      // An error in one listener must not keep the event from the others and from the store.
      reportCaughtError(error)
    }
  }
  if (typeof event !== 'object' || event === null) return

  switch (event.type) {
    case 'jwt_refreshed':
    case 'auth_required':
      void checkAuthSession()
      return
    case 'task_update':
      if (event.task?.task_id) {
        upsertTask(event.task, { source: 'sse' })
        showTask(event.task.task_id)
      }
      return
    case 'progress':
    case 'run_finished':
      if (event.task_id) onTaskProgress(event.task_id, event)
      else applyRunProgress(event)
      return
    case 'captcha':
    case 'manual_submit':
      if (event.task_id) askForUser(event.task_id, event)
      else if (event.type === 'captcha') state.captchaVisible = true
      else {
        state.manualSubmitVisible = true
        state.manualSubmitMessage = attentionMessage(event)
      }
      return
    case 'review_progress':
      state.review.message = event.message ?? ''
      state.review.found = event.found ?? state.review.found
      state.captchaVisible = false
      return
    case 'review_ready':
      // Must run before `stopping` is cleared below, since that flag tells here that the user
      // ended the search early.
      if (state.stopping) state.review.stopped = true
      state.stopping = state.captchaVisible = false
      void refreshReviewQueue()
      return
    case 'review_failed':
      state.review.state = 'failed'
      state.review.error = event.error ?? 'error'
      state.stopping = state.captchaVisible = false
  }
}

function showTask(taskId: string): void {
  state.connectionLost = false
  syncLegacyTaskState(taskId)
}

function onTaskProgress(taskId: string, event: RunProgressEvent): void {
  // Logs are kept by id, so the line is stored even if the mirror doesn't know the task yet and
  // has to be refreshed.
  appendTaskLog(taskId, event.state ?? '', event.message)
  const task = taskById(taskId)
  if (!task) {
    void refreshTasks()
    return
  }
  const finished = event.type === 'run_finished'
  // With a task at 40, an event without a number leaves 40, or gives 100 if the run has finished.
  // A number in the event wins in both cases.
  const progress = typeof event.progress === 'number' ? event.progress : finished ? 100 : task.progress
  // `state` isn't among the fields, so a finished run is only labelled as finishing until the
  // sidecar sends the task's next version. Counters are merged: `{ applied: 3, errors: 1 }` with
  // `{ applied: 4 }` keeps the error.
  patchTask(taskId, {
    progress,
    state_label: finished ? 'finishing' : event.state || task.state_label,
    stats: event.stats ? { ...task.stats, ...event.stats } : task.stats,
    attention: null,
    last_message: event.message || task.last_message,
    ...(finished && { result: event.result ?? null }),
  })
  showTask(taskId)
}

function askForUser(taskId: string, event: RunAttentionEvent): void {
  const message = attentionMessage(event)
  appendTaskLog(taskId, event.type, message)
  // Storing the patch also logs `last_message`, but a message equal to the last log line is
  // skipped, so it appears once.
  patchTask(taskId, {
    state_label: event.type,
    attention: { type: event.type, message },
    last_message: message,
  })
  showTask(taskId)
}

const attentionMessage = ({ type, message }: RunAttentionEvent) =>
  message ?? (type === 'captcha' ? t('Реши капчу в окне браузера.') : t('Нажми «Submit» в окне браузера.'))
