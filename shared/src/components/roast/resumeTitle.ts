import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'
import { resumeId } from '@shared/lib/resumeSelection'
import { resumesQuery } from '@shared/lib/serverQueries'
import type { RoastRun } from './roastRun'

/** Returns the title of the resume that was reviewed, or that gets the edits. */
export function resumeTitle({ resumeUrl }: RoastRun): string {
  if (!resumeUrl) return t('Резюме не выбрано')
  const resumes = resumesQuery.data.value?.items
  const resume = resumes?.find(({ url }) => resumeId(url) === resumeId(resumeUrl))
  return resume?.title ?? t('Резюме на {p0}', { p0: HH_SITE })
}
