import { reactive, watch } from 'vue'
import {
  type PlatformKey,
  type ReviewCollectParams,
  type ReviewItem,
  type SidecarClient,
  SidecarRequestError,
  type StartAnswer,
} from '@/lib/SidecarClient'
import { plainCopy } from '@shared/utils/plainCopy'
import { getSidecar, init } from './connection'
import { hhAccounts } from './hhAccounts'
import { easyApplyDryRun, externalApply, saveFilters } from './launchInputs'
import { linkedInOptions, NOT_READY, prepareLaunch, refused, refusedBy } from './launchParams'
import { findOpenReview, openReview } from './openReview'
import { beginWithResume, loadResume, resume } from './resumeFile'
import {
  freshReviewState,
  type LegacyRunState,
  markRunning,
  resetChannel,
  type ReviewQueue,
  state,
  watchRunEnd,
} from './runChannel'
import { claimStarting } from './startMark'
import { beginInEpoch, beginInSession } from './storeEpoch'
import { liveStatsOf } from './taskModel'

/** The search for vacancies from which the user chooses, and the run over the chosen ones. */

type ReviewResult = { ok: true } | { ok: false; error: string }

let collecting: object | null = null

export async function reviewCollect(wanted: {
  query: string
  target_vacancies: number
  platform: PlatformKey
}): Promise<ReviewResult> {
  if (collecting) return refused('starting')
  const token = (collecting = {})
  try {
    return await collect(plainCopy(wanted))
  } catch {
    return NOT_READY
  } finally {
    if (collecting === token) collecting = null
  }
}

async function collect(params: ReviewCollectParams): Promise<ReviewResult> {
  const isCurrent = beginWithResume()
  const sameLink = beginInEpoch()
  const { platform } = params
  const check = platform === 'linkedin' && easyApplyDryRun.value
  const external = plainCopy(externalApply)
  const prepared = await prepareLaunch(platform, isCurrent)
  if (!prepared.ok) return prepared
  const { client, filters } = prepared

  const queue = reactive<ReviewQueue>({
    ...freshReviewState(),
    state: 'collecting',
    platform,
    hhAccount: hhAccounts.active?.id,
    ...(check && { checkMode: true }),
  })
  state.review = queue
  // A stop of the previous search that was never answered would disable the stop button of this one.
  state.stopping = false
  const giveUp = (error: string) => {
    if (state.review === queue && queue.state === 'collecting') {
      queue.state = 'idle'
      state.stopping = false
    }
    return refused(error)
  }

  try {
    await saveFilters(client, filters, platform)
  } catch {
    return giveUp(isCurrent() ? 'filters_save_failed' : 'not_ready')
  }
  if (!isCurrent()) return giveUp('not_ready')
  const options =
    platform === 'linkedin' ? linkedInOptions({ externalApply: external, check, resume: resume.value }) : {}
  const answer = await client.reviewCollect({ ...params, ...options }).catch(withoutAnswer)
  if (answer && !answer.ok) return giveUp(answer.error ?? 'not_ready')
  if (!answer && sameLink() && queue.state === 'collecting') {
    const status = await client.reviewStatus().catch(() => null)
    if (status?.state !== 'collecting' && sameLink()) return giveUp('not_ready')
  }
  // From here on, events report the outcome, or after a reconnection the status.
  queue.accepted = true
  if (state.review === queue && state.stopping) {
    // The user pressed "stop" before the sidecar had anything to stop.
    await client.runCancel().catch(() => {
      state.stopping = false
    })
  }
  return { ok: true }
}

/** For `catch`: returns the refusal, or null when the request got no answer and may have been carried out. */
function withoutAnswer(error: unknown): StartAnswer | null {
  return error instanceof SidecarRequestError ? refusedBy(error) : null
}

/** Reads the state of the search. Does nothing without a connection. */
export async function refreshReviewQueue(): Promise<void> {
  const client = getSidecar()
  if (!client) return
  const isCurrent = beginInEpoch()
  try {
    const status = await client.reviewStatus()
    if (!isCurrent()) return
    // After a restart, the sidecar may have forgotten the search.
    const isForgotten = status.state === 'idle' && state.review.accepted
    const items = status.items ?? []
    Object.assign(state.review, {
      platform: boardOf(items) ?? state.review.platform,
      checkMode: status.easy_apply_dry_run === true,
      state: isForgotten ? 'failed' : status.state,
      items,
      error: status.error ?? null,
    })
  } catch {
    if (isCurrent()) Object.assign(state.review, { state: 'failed', error: 'error' })
  }
  if (isCurrent() && state.review.state !== 'collecting' && !state.running) state.stopping = false
}

/**
 * Finds the search that was in progress, or the list from which the user was choosing, when the window was reloaded or
 * their session expired.
 */
export async function findOpenSearch(client: SidecarClient): Promise<void> {
  const isCurrent = beginInEpoch()
  const status = await client.reviewStatus().catch(() => null)
  if (!isCurrent() || !status || state.review.state !== 'idle') return
  const open = status.state === 'ready' ? findOpenReview(status.items ?? []) : undefined
  if (status.state !== 'collecting' && !open) return
  state.review = {
    ...freshReviewState(),
    state: 'collecting',
    accepted: true,
    unticked: open?.unticked ?? [],
    hhAccount: open?.hhAccount,
  }
  await refreshReviewQueue()
}

watch(
  () => {
    const { state: phase, items, unticked, hhAccount } = state.review
    return phase === 'ready' ? { vids: items.map(({ vid }) => vid), unticked, hhAccount } : null
  },
  (review) => {
    if (review) openReview.write(review)
  },
  { flush: 'sync' },
)

/** After a reload, only the addresses of the vacancies tell the board. */
function boardOf([first]: ReviewItem[]): PlatformKey | undefined {
  const host = first && URL.canParse(first.url) ? new URL(first.url).hostname : ''
  return (['linkedin', 'avito', 'hh'] as const).find((board) => host.split('.').includes(board))
}

/** Applies to the chosen vacancies. */
export async function reviewStart(selectedIds: string[], useCoverLetter: boolean): Promise<ReviewResult> {
  const release = claimStarting()
  if (!release) return refused('starting')
  try {
    return await startReviewRun([...selectedIds], useCoverLetter)
  } catch {
    return NOT_READY
  } finally {
    release()
  }
}

async function startReviewRun(selectedIds: string[], useCoverLetter: boolean): Promise<ReviewResult> {
  const isCurrent = beginWithResume()
  const isSameUser = beginInSession()
  const { platform, checkMode } = state.review
  const isLinkedIn = platform === 'linkedin'
  const client = getSidecar()
  if (!client) return NOT_READY
  if (isLinkedIn && !(await loadResume({ force: true }))) return NOT_READY
  if (!isCurrent()) return NOT_READY

  const hasEnded = watchRunEnd()
  const resumePath = isLinkedIn ? resume.value?.path : undefined
  const answer = await client.reviewStart(selectedIds, useCoverLetter, resumePath).catch(withoutAnswer)
  if (answer && !answer.ok) return refused(answer.error ?? 'not_ready')
  const hasStarted = answer !== null || hasEnded() || (await isRunGoing())
  if (!hasStarted || !isSameUser()) return NOT_READY

  state.review = freshReviewState()
  openReview.clear()
  if (hasEnded()) {
    // The run has already ended, and its log and result are there.
    Object.assign(state, { runKind: 'apply', platform } satisfies Partial<LegacyRunState>)
    return { ok: true }
  }
  resetChannel('apply', platform)
  if (isLinkedIn && checkMode) state.liveStats = liveStatsOf({ check_mode: true })
  markRunning()
  return { ok: true }
}

async function isRunGoing(): Promise<boolean> {
  const client = await init()
  const health = await client?.health().catch(() => null)
  return health?.running === true
}

export function reviewReset(): void {
  state.review = freshReviewState()
  openReview.clear()
  state.stopping = state.captchaVisible = false
}

export function resetReviewCollection(): void {
  collecting = null
}
