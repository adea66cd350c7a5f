import { applicationUrl } from '@/lib/linkedinAnswers'
import { clampTargetVacancies } from '@/lib/runMessages'
import {
  SidecarRequestError,
  type ApplyParams,
  type LinkedInRunOptions,
  type PlatformFilters,
  type RunSettings,
  type SidecarClient,
} from '@/lib/SidecarClient'
import type { ResumeStatus } from '../../../bridge/channels'
import { init } from './connection'
import {
  arePlatformFiltersReady,
  beginWithResume,
  easyApplyDryRun,
  externalApply,
  filtersCopy,
  form,
  loadResume,
  resume,
  storedFilters,
  storedRunSettings,
  type ExternalApply,
  type LaunchForm,
} from './launchInputs'
import { markRunning, resetChannel, state, watchRunEnd } from './runChannel'
import { claimStart } from './startMark'
import { plainCopy } from './storedRecord'
import { hasScheduledTasks } from './taskMirror'
import { createTask } from './taskRequests'

/** `error` is a code that `runStartError` words; "starting" means that another start is under way. */
export type StartResult = { ok: true; task_id?: string } | { ok: false; error: string }

export const refused = (error: string) => ({ ok: false, error }) as const
const NOT_READY = refused('not_ready')

interface ApplyInputs {
  form: LaunchForm
  runSettings: RunSettings
  externalApply: ExternalApply
  check: boolean
  filters: PlatformFilters
  resume: ResumeStatus | null
}

/** What only LinkedIn runs carry. */
export function linkedInOptions({
  externalApply,
  check,
  resume,
}: Pick<ApplyInputs, 'externalApply' | 'check' | 'resume'>): LinkedInRunOptions {
  return {
    ...(resume?.path && { resume_path: resume.path }),
    ...(externalApply.enabled && {
      external_apply: true,
      external_dry_run: check || !(externalApply.realSubmit && resume?.exists),
    }),
    ...(check && { easy_apply_dry_run: true }),
  }
}

/** Serves the start and the schedule alike, so that both run with the same parameters. */
export function buildApplyParams(inputs: ApplyInputs): ApplyParams {
  const { form, runSettings, filters } = inputs
  return {
    query: form.query.trim(),
    target_vacancies: clampTargetVacancies(form.targetVacancies),
    use_cover_letter: form.useCoverLetter,
    platform: form.platform,
    speed: runSettings.speed,
    random_skip: runSettings.random_skip,
    show_browser: runSettings.show_browser,
    filters,
    ...(form.platform === 'linkedin' && linkedInOptions(inputs)),
  }
}

/** Fails with "filters_unavailable" as long as the LinkedIn filters have not been read. */
export function linkedinScheduleParams(): ApplyParams {
  if (!arePlatformFiltersReady('linkedin')) throw new Error('filters_unavailable')
  return buildApplyParams({
    form: { ...form, platform: 'linkedin' },
    runSettings: storedRunSettings.record,
    externalApply,
    check: false,
    filters: filtersCopy('linkedin'),
    resume: resume.value,
  })
}

/** Starts a run with the launch form as it stands now. */
export async function startApply(): Promise<StartResult> {
  const release = claimStart()
  if (!release) return refused('starting')
  try {
    return await startWithCopies()
  } catch {
    return NOT_READY
  } finally {
    release()
  }
}

async function startWithCopies(): Promise<StartResult> {
  const isCurrent = beginWithResume()
  const inputs = {
    form: plainCopy(form),
    externalApply: plainCopy(externalApply),
    check: easyApplyDryRun.value,
  }
  const { platform } = inputs.form
  // What the sidecar has stored may still have to be read; then there is nothing to copy yet.
  const hhFilters = storedFilters.hh.state.value === 'ready' ? filtersCopy('hh') : null
  const settings = storedRunSettings.state.value === 'ready' ? plainCopy(storedRunSettings.record) : null

  const client = await init()
  if (!client || !isCurrent()) return NOT_READY
  if (!(await storedFilters[platform].load(() => client))) {
    return isCurrent() ? refused('filters_unavailable') : NOT_READY
  }
  if (!isCurrent()) return NOT_READY
  const filters = (platform === 'hh' && hhFilters) || filtersCopy(platform)
  const runSettings = settings ?? plainCopy(storedRunSettings.record)
  const settingsRead = storedRunSettings.state.value === 'ready'

  if (platform === 'linkedin' && !(await loadResume({ force: true }))) return NOT_READY
  if (!isCurrent()) return NOT_READY
  const params = buildApplyParams({ ...inputs, runSettings, filters, resume: resume.value })

  await client.saveFilters(filters, platform).catch(() => {})
  if (!isCurrent()) return NOT_READY
  // Written unread, they would replace the stored ones with defaults.
  if (settingsRead) await client.saveRunSettings(runSettings).catch(() => {})
  if (!isCurrent()) return NOT_READY

  try {
    const { task_id: taskId, error } = await createTask(
      client,
      { kind: 'apply', platform, params },
      isCurrent,
    )
    if (taskId !== undefined && isCurrent()) return { ok: true, task_id: taskId }
    return refused(error ?? 'not_ready')
  } catch (error) {
    const status = error instanceof SidecarRequestError ? error.status : undefined
    if (!isCurrent() || (status !== 409 && status !== 404)) return NOT_READY
    // Only a sidecar from before the scheduler answers 404.
    return status === 404 ? startLegacyApply(client, params, isCurrent) : refused((error as Error).message)
  }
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

/** Applies again to one vacancy, with the store's present filters, resume and letter. */
export async function retryLinkedInVacancy(url: string, check: boolean): Promise<StartResult> {
  const query = applicationUrl(url)
  if (!query) return refused('invalid_url')
  if (state.running || state.starting || hasScheduledTasks.value) return refused('run_active')
  Object.assign(form, { platform: 'linkedin', query, targetVacancies: 1 } satisfies Partial<LaunchForm>)
  easyApplyDryRun.value = check
  return startApply()
}
