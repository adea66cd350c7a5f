import { ApiError, leavesOutcomeUnknown } from '@shared/api'

/** Whether the server may have carried out a request that failed here: read what it holds before saying so. */
export const isAnswerLost = (failure: unknown): boolean =>
  failure instanceof ApiError && leavesOutcomeUnknown(failure)
