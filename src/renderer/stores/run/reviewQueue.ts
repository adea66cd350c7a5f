import { reactive } from 'vue'
import type { PlatformKey, ReviewCollectParams } from '@/lib/SidecarClient'
import { plainCopy } from '@shared/utils/plainCopy'
import { getSidecar } from './connection'
import { easyApplyDryRun, externalApply } from './launchInputs'
import { linkedInOptions, NOT_READY, prepareLaunch, refused } from './launchParams'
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
import { beginInEpoch } from './storeEpoch'
import { liveStatsOf } from './taskModel'

/** Collecting vacancies for review, and the run over the chosen ones. */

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
    ...(check && { checkMode: true }),
  })
  state.review = queue
  const giveUp = (error: string) => {
    if (state.review === queue && queue.state === 'collecting') queue.state = 'idle'
    return refused(error)
  }

  try {
    await client.saveFilters(filters, platform)
  } catch {
    return giveUp(isCurrent() ? 'filters_save_failed' : 'not_ready')
  }
  if (!isCurrent()) return giveUp('not_ready')
  const options =
    platform === 'linkedin' ? linkedInOptions({ externalApply: external, check, resume: resume.value }) : {}
  try {
    const answer = await client.reviewCollect({ ...params, ...options })
    // Sent is sent: whatever comes of it, the events and the next link tell.
    if (!isCurrent()) return NOT_READY
    return answer.ok ? { ok: true } : giveUp(answer.error ?? 'not_ready')
  } catch {
    return isCurrent() ? giveUp('not_ready') : NOT_READY
  }
}

/** Reads how the collection stands, if there is a link. */
export async function refreshReviewQueue(): Promise<void> {
  const client = getSidecar()
  if (!client) return
  const isCurrent = beginInEpoch()
  try {
    const status = await client.reviewStatus()
    if (!isCurrent()) return
    Object.assign(state.review, {
      checkMode: status.easy_apply_dry_run === true,
      state: status.state,
      items: status.items ?? [],
      error: status.error ?? null,
    })
  } catch {
    if (isCurrent()) Object.assign(state.review, { state: 'failed', error: 'error' })
  }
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
  const { platform, checkMode } = state.review
  const isLinkedIn = platform === 'linkedin'
  const client = getSidecar()
  if (!client) return NOT_READY
  if (isLinkedIn && !(await loadResume({ force: true }))) return NOT_READY
  if (!isCurrent()) return NOT_READY

  const hasEnded = watchRunEnd()
  const resumePath = isLinkedIn ? resume.value?.path : undefined
  const answer = await client.reviewStart(selectedIds, useCoverLetter, resumePath)
  if (!isCurrent()) return NOT_READY
  if (!answer.ok) return refused(answer.error ?? 'not_ready')

  state.review = freshReviewState()
  if (hasEnded()) {
    // The run has left its log and its result already.
    Object.assign(state, { runKind: 'apply', platform } satisfies Partial<LegacyRunState>)
    return { ok: true }
  }
  resetChannel('apply', platform)
  if (isLinkedIn && checkMode) state.liveStats = liveStatsOf({ check_mode: true })
  markRunning()
  return { ok: true }
}

export function reviewReset(): void {
  state.review = freshReviewState()
  state.stopping = state.captchaVisible = false
}

export function resetReviewCollection(): void {
  collecting = null
}
