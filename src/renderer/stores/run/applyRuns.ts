import { applicationUrl } from '@/lib/linkedinAnswers'
import { type ApplyParams, type SidecarClient, SidecarRequestError } from '@/lib/SidecarClient'
import { plainCopy } from '@shared/utils/plainCopy'
import {
  boardLetters,
  easyApplyDryRun,
  externalApply,
  form,
  type LaunchForm,
  saveFilters,
  storedRunSettings,
} from './launchInputs'
import { buildApplyParams, NOT_READY, prepareLaunch, refused, refusedBy } from './launchParams'
import { beginWithResume, resume } from './resumeFile'
import { markRunning, resetChannel, state, watchRunEnd } from './runChannel'
import { claimStarting } from './startMark'
import { hasScheduledTasks } from './taskMirror'
import { createTask } from './taskRequests'

/** `error` is a code for `runStartError`. "starting" means that another start is in progress. */
export type StartResult = { ok: true; task_id?: string } | { ok: false; error: string }

/** Starts a run with the current values of the launch form. */
export const startApply = () => start(plainCopy(form), easyApplyDryRun.value)

async function start(search: LaunchForm, check: boolean): Promise<StartResult> {
  const release = claimStarting()
  if (!release) return refused('starting')
  try {
    return await startWithCopies(search, check)
  } catch {
    return NOT_READY
  } finally {
    release()
  }
}

async function startWithCopies(search: LaunchForm, check: boolean): Promise<StartResult> {
  const isCurrent = beginWithResume()
  const inputs = { form: search, externalApply: plainCopy(externalApply), check }
  const { platform } = search
  const areSettingsRead = () => storedRunSettings.state.value === 'ready'
  const settings = areSettingsRead() ? plainCopy(storedRunSettings.record) : null

  const prepared = await prepareLaunch(platform, isCurrent)
  if (!prepared.ok) return prepared
  const { client, filters } = prepared
  const runSettings = settings ?? plainCopy(storedRunSettings.record)
  const params = buildApplyParams({ ...inputs, runSettings, filters, resume: resume.value })

  await saveFilters(client, filters, platform).catch(ignoreRefusal)
  if (!isCurrent()) return NOT_READY
  // Settings that were never read are defaults, which must not replace the stored ones.
  if (areSettingsRead()) await storedRunSettings.save(client, runSettings).catch(ignoreRefusal)
  if (!isCurrent()) return NOT_READY

  try {
    const { task_id: taskId, error } = await createTask(client, { kind: 'apply', platform, params })
    if (taskId !== undefined) return { ok: true, task_id: taskId }
    return refused(error ?? 'not_ready')
  } catch (error) {
    if (!isCurrent() || !(error instanceof SidecarRequestError)) return NOT_READY
    // Only an old sidecar without the task scheduler answers 404.
    return error.status === 404 ? startLegacyApply(client, params, isCurrent) : refusedBy(error)
  }
}

/** Without any answer, the sidecar hangs or is gone, and the start would only wait longer. */
function ignoreRefusal(error: unknown): void {
  if (!(error instanceof SidecarRequestError)) throw error
}

async function startLegacyApply(
  client: SidecarClient,
  params: ApplyParams,
  isCurrent: () => boolean,
): Promise<StartResult> {
  resetChannel('apply', params.platform)
  const hasEnded = watchRunEnd()
  const answer = await client.runStart(params)
  if (!isCurrent()) return NOT_READY
  if (!answer.ok) return refused(answer.error ?? 'not_ready')
  if (!hasEnded()) markRunning()
  return { ok: true }
}

/** Applies to one vacancy again, with the current filters, resume and letter. The launch form stays as it is. */
export async function retryLinkedInVacancy(url: string, check: boolean): Promise<StartResult> {
  const query = applicationUrl(url)
  if (!query) return refused('invalid_url')
  if (state.running || state.starting || hasScheduledTasks.value) return refused('run_active')
  const useCoverLetter = boardLetters.linkedin
  return start({ platform: 'linkedin', query, targetVacancies: 1, useCoverLetter }, check)
}
