/*
 * Gathers the modules of the run store in one reactive object and ties them to the connection and
 * to signing out. When the sidecar connects, the stored inputs, the resume, the hh accounts and
 * the tasks are loaded; later events go to onSidecarEvent, and a break resets the transient state.
 * Work that waits takes a check from beginInEpoch first, and resetRunStore raises the epoch, so an
 * answer meant for an earlier session is dropped. Loading this module registers the handlers and
 * the sign-out reset, and useRunStore returns the same object to each caller.
 */
import { reactive, toRefs } from 'vue'
import { setSignOutReset } from '@/auth'
import { clearLinkedInAnswerDrafts } from '@/lib/linkedinAnswers'
import type { SidecarClient, SidecarHealth } from '@/lib/SidecarClient'
import { clearUnfinishedWriting } from '@/lib/unfinishedWriting'
import { forgetDrafts } from '@shared/lib/keptDrafts'
import { retryLinkedInVacancy, startApply } from './applyRuns'
import { cancel } from './cancelRun'
import { connectionRevision, getSidecar, init, resetConnection, setConnectionHandlers } from './connection'
import {
  changeHhAccount,
  hhAccounts,
  refreshHhAccounts,
  resetHhAccounts,
  switchHhAccount,
} from './hhAccounts'
import {
  arePlatformFiltersReady,
  boardLetters,
  easyApplyDryRun,
  ensureHhFilters,
  ensurePlatformFilters,
  externalApply,
  form,
  loadStoredInputs,
  persistRunSettings,
  platformFiltersState,
  resetLaunchForm,
  resetStoredInputs,
  resetTransientState,
  resumeFilterLoads,
  reviewFirst,
  storedFilters,
  storedRunSettings,
} from './launchInputs'
import { letterDrafts } from './letterDrafts'
import { linkedinScheduleParams } from './linkedinScheduleParams'
import { messageDrafts, messageDraftsShown } from './messageDrafts'
import { startNetworking } from './networkingRuns'
import * as profileTools from './profileTools'
import { clearResume, loadResume, pickResume, resetResume, resume } from './resumeFile'
import {
  findOpenSearch,
  refreshReviewQueue,
  resetReviewCollection,
  reviewCollect,
  reviewReset,
  reviewStart,
} from './reviewQueue'
import { endRun, findRun, legacyRunActive, resetRunChannel, seenRun, state } from './runChannel'
import { scheduleDraft } from './scheduleDraft'
import { sidecarAway } from './sidecarAway'
import { resetStartMark } from './startMark'
import { beginInEpoch, raiseSessionEpoch } from './storeEpoch'
import { onEvent, onSidecarEvent, removeEventListeners } from './streamEvents'
import * as mirror from './taskMirror'
import {
  cancelTask,
  loadTasks,
  recoverTaskResume,
  refreshTasks,
  resetTaskActions,
  retryTask,
} from './taskRequests'

setConnectionHandlers({
  async onConnect(client, health) {
    // Taken before the first await, so that it belongs to the session of this connection. If the
    // user signs out during a wait, isCurrent() turns false and the old run is not touched.
    const isCurrent = beginInEpoch()
    // Without a health answer neither branch runs: nothing is known about a run then, so seenRun
    // keeps what it has.
    if (health?.running) findRun()
    else if (health) seenRun.clear()
    // Only the exact value 'saved' counts as a session. Without a health answer both flags become
    // false.
    state.linkedinAvailable = health?.linkedin_session === 'saved'
    state.avitoAvailable = health?.avito_session === 'saved'
    // The first page waits for this function, so it awaits only what that page needs.
    const inputs = loadStoredInputs(client)
    void loadResume()
    void refreshHhAccounts()
    // In any other state the review already has something to show, which a search found now could
    // replace.
    if (state.review.state === 'idle') void findOpenSearch(client)
    await loadTasks(client, isCurrent)
    // Comes after the tasks, and only in the same session, because it can write a result and end
    // the run.
    if (isCurrent()) await reconcileLegacyRun(client, health)
    // Loading began before the tasks were requested, so both go on side by side and only the rest
    // is waited for here.
    await inputs
  },
  onStreamOpen: (client) => void loadTasks(client),
  onEvent: onSidecarEvent,
  onDisconnect: resetTransientState,
  onReconnect: resumeFilterLoads,
})
// A function declaration is hoisted, so it can be passed here above its definition.
setSignOutReset(resetRunStore)

/**
 * Ends a single run that the sidecar no longer knows: its end may have been missed during a break of the
 * connection, or the sidecar was restarted.
 */
async function reconcileLegacyRun(client: SidecarClient, health: SidecarHealth | null): Promise<void> {
  // A check of its own, because this function also waits for an answer before it writes to the
  // state.
  const isCurrent = beginInEpoch()
  // Compares with false on purpose: a missing health answer doesn't prove that the run is over,
  // and leaves it alone.
  if (health?.running === false && legacyRunActive.value) {
    // A failed request counts as a status without a result, so the run still ends, with the live
    // numbers as its result.
    const status = await client.runStatus().catch(() => null)
    if (!isCurrent()) return
    // A restarted sidecar has no result of the run that it has interrupted.
    state.result = status?.result ?? { ...state.liveStats, stop_reason: 'sidecar_restarted' }
    endRun()
  }
  // Doesn't depend on the branch above: a review that is collecting is refreshed even if a run
  // goes on or the health is unknown.
  if (state.review.state === 'collecting') await refreshReviewQueue()
}

/**
 * Disconnects and deletes all data of the user, synchronously. `keepDrafts` is for a user who signs in again after their
 * session has expired.
 */
export function resetRunStore({ keepDrafts = false } = {}): void {
  // What the user has written outlives an expired session, but not a real sign-out, after which
  // somebody else may sign in.
  if (!keepDrafts) {
    clearLinkedInAnswerDrafts()
    clearUnfinishedWriting()
    letterDrafts.clear()
    messageDrafts.clear()
    forgetDrafts()
    scheduleDraft.value = null
    // Kept, or the next start would send applications that the user wanted to check first.
    resetLaunchForm()
  }
  // Nothing below waits, so no answer can come between these steps. One that comes later finds its
  // epoch outdated and can't fill the emptied state again.
  raiseSessionEpoch()
  resetConnection()
  resetStoredInputs({ keepEdits: keepDrafts })
  resetResume()
  resetHhAccounts()
  mirror.resetTaskMirror()
  resetTaskActions()
  resetStartMark()
  resetReviewCollection()
  removeEventListeners()
  resetRunChannel()
}

/**
 * The object unwraps refs: store.tasks reads and writes the value without .value. toRefs keeps
 * each field of the state linked, so store.result and store.state.result are the same; a plain
 * spread would copy the values of this moment. It covers only the keys that the state has now. Of
 * two equal names the later one wins, so an export of profileTools must not repeat a key from
 * above.
 */
const store = reactive({
  state,
  ...toRefs(state),

  init,
  refreshTasks,
  onEvent,
  getSidecar,
  connectionRevision,
  sidecarAway,

  tasks: mirror.tasks,
  maxParallel: mirror.maxParallel,
  taskLogs: mirror.taskLogs,
  activeTaskCount: mirror.activeTaskCount,
  queuedTaskCount: mirror.queuedTaskCount,
  hasScheduledTasks: mirror.hasScheduledTasks,
  legacyRunActive,
  networkingTasks: mirror.networkingTasks,
  activeNetworkingTasks: mirror.activeNetworkingTasks,
  queuedNetworkingTasks: mirror.queuedNetworkingTasks,
  hasManagedNetworkingTasks: mirror.hasManagedNetworkingTasks,
  networkingTaskRunning: mirror.networkingTaskRunning,
  networkingFocusTask: mirror.networkingFocusTask,
  networkingTaskLogs: mirror.networkingTaskLogs,
  networkingTaskResult: mirror.networkingTaskResult,

  hhAccounts,
  refreshHhAccounts,
  changeHhAccount,
  switchHhAccount,

  form,
  filters: storedFilters.hh.record,
  linkedinFilters: storedFilters.linkedin.record,
  avitoFilters: storedFilters.avito.record,
  runSettings: storedRunSettings.record,
  externalApply,
  easyApplyDryRun,
  reviewFirst,
  boardLetters,
  letterDrafts,
  messageDrafts,
  messageDraftsShown,
  scheduleDraft,
  resume,
  platformFiltersState,
  arePlatformFiltersReady,
  ensureHhFilters,
  // LinkedIn and Avito share one loader, which gets its platform here.
  ensureLinkedInFilters: () => ensurePlatformFilters('linkedin'),
  ensureAvitoFilters: () => ensurePlatformFilters('avito'),
  pickResume,
  clearResume,
  persistRunSettings,

  taskActions: mirror.taskActions,
  startApply,
  linkedinScheduleParams,
  retryLinkedInVacancy,
  cancelTask,
  retryTask,
  recoverTaskResume,
  cancel,

  reviewCollect,
  reviewStart,
  reviewReset,
  startNetworking,
  ...profileTools,
})

/** The state of the sidecar in the window: its tasks and runs, and the inputs for starting them. */
export const useRunStore = () => store
