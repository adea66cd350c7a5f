import { clampTargetVacancies } from '@/lib/runMessages'
import type {
  ApplyParams,
  LinkedInRunOptions,
  PlatformFilters,
  PlatformKey,
  RunSettings,
  SidecarClient,
} from '@/lib/SidecarClient'
import type { ResumeStatus } from '../../../bridge/channels'
import { init } from './connection'
import {
  arePlatformFiltersReady,
  boardLetters,
  type ExternalApply,
  externalApply,
  filtersCopy,
  form,
  type LaunchForm,
  storedFilters,
  storedRunSettings,
} from './launchInputs'
import { loadResume, resume } from './resumeFile'

/** What the starts of runs and collections have in common. */

export const refused = (error: string) => ({ ok: false, error }) as const
export const NOT_READY = refused('not_ready')

type Preparation =
  { ok: true; client: SidecarClient; filters: PlatformFilters } | { ok: false; error: string }

/**
 * Makes sure of the link, of the board's stored filters and of the resume file, and copies the filters. HH's are
 * copied as they stand now; those that still have to be read, after that.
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
  // Without knowing the file, a run would go out with none.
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
    form: { ...form, platform: 'linkedin', useCoverLetter: boardLetters.linkedin },
    runSettings: storedRunSettings.record,
    externalApply,
    check: false,
    filters: filtersCopy('linkedin'),
    resume: resume.value,
  })
}
