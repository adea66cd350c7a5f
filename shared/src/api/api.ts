import { applicationEndpoints } from './endpoints/applications'
import { windowEndpoints } from './endpoints/appWindow'
import { exportApplicationsCsv } from './endpoints/exportApplicationsCsv'
import { hhAccountEndpoints } from './endpoints/hhAccounts'
import { identityEndpoints } from './endpoints/identity'
import { insightEndpoints } from './endpoints/insights'
import { linkedinEndpoints } from './endpoints/linkedin'
import { modelEndpoints } from './endpoints/models'
import { radarEndpoints } from './endpoints/radars'
import { resumeBuilderEndpoints } from './endpoints/resumeBuilder'
import { resumeCareEndpoints } from './endpoints/resumeCare'
import { resumeReviewEndpoints } from './endpoints/resumeReview'
import { serverRunEndpoints } from './endpoints/serverRuns'
import { settingsEndpoints } from './endpoints/settings'
import { vacancyEndpoints } from './endpoints/vacancies'

/** The service's API: one method for each endpoint. To show a failure, use `failureText`. The reports never reject. */
export const api = {
  ...identityEndpoints,
  ...hhAccountEndpoints,
  ...settingsEndpoints,
  ...modelEndpoints,
  ...serverRunEndpoints,
  ...radarEndpoints,
  ...vacancyEndpoints,
  ...resumeReviewEndpoints,
  ...resumeBuilderEndpoints,
  ...resumeCareEndpoints,
  ...linkedinEndpoints,
  ...applicationEndpoints,
  exportApplicationsCsv,
  ...insightEndpoints,
  ...windowEndpoints,
}
