/*
 * A table of failures checks which ones leave it open whether the boost went through: a 502
 * without a body counts as a lost answer, one with a `detail` doesn't.
 */
import { expect, it } from 'vitest'
import { ApiError, type ApiErrorDetails } from '@shared/api'
import { lostBoostText } from './resumeBoost'

it.each<[string, ApiErrorDetails, boolean]>([
  ['no answer', { status: 0, network: true }, true],
  ['the page of a proxy', { status: 502, body: null }, true],
  ['an error of the service', { status: 502, body: { detail: 'hh_unavailable' } }, false],
  ['a window that was offline', { status: 0, offline: true, network: true }, false],
])('after %s a resume may have been moved: %o', (_, details, may) => {
  expect(lostBoostText(new ApiError('', details)) !== undefined).toBe(may)
})
