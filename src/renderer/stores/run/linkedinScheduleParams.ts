/*
 * Builds the parameters of a scheduled LinkedIn run from the current launch inputs, whichever
 * board the form shows, with the builder that starts use too.
 */
import type { ApplyParams } from '@/lib/SidecarClient'
import {
  arePlatformFiltersReady,
  boardLetters,
  externalApply,
  filtersCopy,
  form,
  storedRunSettings,
} from './launchInputs'
import { buildApplyParams } from './launchParams'
import { resume } from './resumeFile'

/** Throws "filters_unavailable" until the LinkedIn filters have been read. */
export function linkedinScheduleParams(): ApplyParams {
  if (!arePlatformFiltersReady('linkedin')) throw new Error('filters_unavailable')
  // Spreading `form` reads its `useCoverLetter` getter for the form's own board, so LinkedIn's
  // entry has to replace it.
  return buildApplyParams({
    form: { ...form, platform: 'linkedin', useCoverLetter: boardLetters.linkedin },
    runSettings: storedRunSettings.record,
    externalApply,
    check: false,
    filters: filtersCopy('linkedin'),
    resume: resume.value,
  })
}
