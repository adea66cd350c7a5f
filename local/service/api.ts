import { accountEndpoints } from './accounts/accountEndpoints'
import { achievementEndpoints } from './achievements/achievementEndpoints'
import { funnelEndpoints } from './applications/funnelEndpoints'
import { historyEndpoints } from './applications/historyEndpoints'
import { replyReportEndpoints } from './applications/replyReport'
import { signInEndpoints } from './auth/signInEndpoints'
import { desktopEndpoints } from './desktopEndpoints'
import { feedbackEndpoints } from './feedback/feedbackEndpoints'
import { hhLoginEndpoints } from './hhLogin/hhLoginEndpoints'
import { boostEndpoints } from './home/boostEndpoints'
import { homeEndpoints } from './home/homeEndpoints'
import { sentApplicationEndpoints } from './home/sentApplications'
import type { Endpoint } from './http/endpoint'
import { identityEndpoints } from './identity/identityEndpoints'
import { interviewEndpoints } from './interviews/interviewEndpoints'
import { linkedinProfileEndpoints } from './linkedin/profileEndpoints'
import { radarEndpoints } from './radars/radarEndpoints'
import { savedQueryEndpoints } from './radars/savedQueries'
import { checklistEndpoints } from './resume/checklistEndpoints'
import { resumeHistoryEndpoints } from './resume/history'
import { reviewEndpoints } from './resume/reviewEndpoints'
import { rewriteEndpoints } from './resume/rewriteEndpoints'
import { builderEndpoints } from './resumeBuilder/builderEndpoints'
import { runEndpoints } from './runs/runEndpoints'
import type { Service } from './Service'
import { areaEndpoints } from './settings/areas'
import { blacklistEndpoints } from './settings/blacklistEndpoints'
import { chatReplyEndpoints } from './settings/chatReplyEndpoints'
import { modelEndpoints } from './settings/models'
import { settingsEndpoints } from './settings/settingsEndpoints'
import { vacancyCountEndpoints } from './settings/vacancyCountEndpoints'
import { skillTestEndpoints } from './skillTests/skillTestEndpoints'
import { feedEndpoints } from './vacancies/feedEndpoints'
import { marketReportEndpoints } from './vacancies/marketReport'
import { recommendationEndpoints } from './vacancies/recommendationEndpoints'
import { swipeEndpoints } from './vacancies/swipeEndpoints'
import { studioEndpoint } from './writing/studioEndpoint'
import { writingEndpoints } from './writing/writingEndpoints'

/** All endpoints below `/api`. */
export const apiEndpoints = (service: Service): Endpoint[] => [
  ...signInEndpoints(service),
  ...desktopEndpoints(service),
  ...feedbackEndpoints(service),
  ...identityEndpoints(service),
  ...accountEndpoints(service.clock),
  ...hhLoginEndpoints(service),
  ...settingsEndpoints(),
  ...modelEndpoints(service.clock),
  ...blacklistEndpoints(),
  ...areaEndpoints(),
  ...chatReplyEndpoints(),
  ...vacancyCountEndpoints(service.market, service.clock),
  ...runEndpoints(service.market, service.clock),
  ...radarEndpoints(service),
  ...savedQueryEndpoints(service.clock),
  ...homeEndpoints(service.clock),
  ...boostEndpoints(service.clock),
  ...sentApplicationEndpoints(),
  ...funnelEndpoints(service.clock),
  ...interviewEndpoints(service.clock),
  ...historyEndpoints(service.clock),
  ...replyReportEndpoints(service.clock),
  ...writingEndpoints(service.clock),
  ...linkedinProfileEndpoints(service.clock),
  studioEndpoint(service.clock),
  ...checklistEndpoints(),
  ...resumeHistoryEndpoints(service.clock),
  ...reviewEndpoints(service.clock),
  ...rewriteEndpoints(service.clock),
  ...builderEndpoints(service.clock),
  ...achievementEndpoints(service.clock),
  ...skillTestEndpoints(service.clock),
  ...marketReportEndpoints(service.market, service.clock),
  ...recommendationEndpoints(service.market, service.clock),
  ...feedEndpoints(service.market, service.clock),
  ...swipeEndpoints(service.market, service.clock),
]
