import { clampTargetVacancies } from '@/lib/runMessages'
import type {
  ApplyParams,
  LinkedInRunOptions,
  PlatformFilters,
  PlatformKey,
  RunSettings,
  SidecarClient,
  SidecarRequestError,
} from '@/lib/SidecarClient'
import type { ResumeStatus } from '../../../bridge/channels'
import { init } from './connection'
import { type ExternalApply, filtersCopy, type LaunchForm, storedFilters } from './launchInputs'
import { loadResume } from './resumeFile'

/** Shared by the starts of runs and of searches for vacancies. */

export const refused = (error: string) => ({ ok: false, error }) as const
export const NOT_READY = refused('not_ready')

/** Returns the result of a start that the sidecar has refused. */
export function refusedBy({ status, message }: SidecarRequestError) {
  if (status === 409) return refused(message)
  if (status === 401) return refused('auth_required')
  return status < 500 ? refused('invalid_request') : NOT_READY
}

type Preparation =
  { ok: true; client: SidecarClient; filters: PlatformFilters } | { ok: false; error: string }

/**
 * Connects, loads the board's stored filters and the resume file, and returns a copy of the filters. HH filters are
 * copied before the first `await`; others may still have to be loaded.
 */
export async function prepareLaunch(platform: PlatformKey, isCurrent: () => boolean): Promise<Preparation> {
  const stored = storedFilters[platform]
  const copied = platform === 'hh' && stored.state.value === 'ready' ? filtersCopy('hh') : null
  const client = await init()
  if (!client || !isCurrent()) return NOT_READY
  const read = await stored.load(() => client)
  if (!isCurrent()) return NOT_READY
  if (!read) return refused('filters_unavailable')
  const filters = copied ?? filtersCopy(platform)
  // A run without a known file would be sent without a resume.
  if (platform === 'linkedin' && !(await loadResume({ force: true }))) return NOT_READY
  return isCurrent() ? { ok: true, client, filters } : NOT_READY
}

interface ApplyInputs {
  form: LaunchForm
  runSettings: RunSettings
  externalApply: ExternalApply
  check: boolean
  filters: PlatformFilters
  resume: ResumeStatus | null
}

/** Returns the parameters that only LinkedIn runs have. */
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

/** Used for starts and for the schedule, so that both run with the same parameters. */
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
