export { ApiError, type ApiErrorDetails, leavesOutcomeUnknown, wasAnswered, wasNeverSent } from './ApiError'
export {
  apiBase,
  authHeader,
  clientHeaders,
  isDesktopApp,
  parserBase,
  setApiBase,
  setClientVersion,
  setUnauthorizedHandler,
  type UnauthorizedHandler,
} from './config'
export { createApi } from './createApi'
export {
  fetchJson,
  MAX_UPLOAD_BYTES,
  PAYLOAD_TOO_LARGE_MESSAGE,
  request,
  silentMessage,
  sseRequest,
  type RequestOptions,
  type SseRequestOptions,
} from './request'
export { answersRepeat, forgetOperations, newOperationId } from './retainedOperations'
export { DEFAULT_TIMEOUT_MS, ENDPOINT_TIMEOUTS_MS, timeoutFor } from './timeouts'
export type { FieldError } from '@shared/lib/errorDetail'
export { api } from './api'
export type * from './endpoints/applications'
export type * from './endpoints/appWindow'
export type { CallContext, Envelope } from './endpoints/call'
export type * from './endpoints/hhAccounts'
export type * from './endpoints/identity'
export type * from './endpoints/insights'
export type * from './endpoints/linkedin'
export type * from './endpoints/models'
export type * from './endpoints/radars'
export type * from './endpoints/resumeBuilder'
export type * from './endpoints/resumeCare'
export type * from './endpoints/resumeReview'
export type * from './endpoints/searchFilters'
export type * from './endpoints/serverRuns'
export type * from './endpoints/settings'
export type * from './endpoints/vacancies'
