import { ApiError } from '@shared/api'

/** Whether the server may have carried out a request that failed here: read what it holds before saying so. */
export const isAnswerLost = (failure: unknown): boolean =>
  failure instanceof ApiError && !failure.offline && (failure.status === 0 || failure.status >= 500)
