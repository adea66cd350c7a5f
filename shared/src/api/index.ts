export { ApiError, type ApiErrorDetails } from './ApiError'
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
  sseRequest,
  type RequestOptions,
  type SseRequestOptions,
} from './request'
export { newOperationId } from './retainedOperations'
export { DEFAULT_TIMEOUT_MS, ENDPOINT_TIMEOUTS_MS, timeoutFor } from './timeouts'
export type { FieldError } from '@shared/lib/errorDetail'
