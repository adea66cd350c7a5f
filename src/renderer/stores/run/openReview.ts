import type { HhAccount, ReviewItem } from '@/lib/SidecarClient'
import { isRecord } from '@shared/utils/isRecord'
import { quietly } from '@shared/utils/quietly'

/**
 * The list of vacancies from which the user is choosing. Session storage keeps their choice when the window is reloaded
 * or the session expires. The sidecar has the vacancies.
 */
export interface OpenReview {
  vids: string[]
  unticked: string[]
  hhAccount?: HhAccount['id']
}

const KEY = 'zelvora_open_review'

export function keepOpenReview(review: OpenReview): void {
  quietly(() => sessionStorage.setItem(KEY, JSON.stringify(review)))
}

export function forgetOpenReview(): void {
  quietly(() => sessionStorage.removeItem(KEY))
}

/** Returns undefined when the user has closed this list, or chosen from another one. */
export function findOpenReview(items: readonly ReviewItem[]): OpenReview | undefined {
  const kept = quietly(() => JSON.parse(sessionStorage.getItem(KEY) ?? 'null') as unknown)
  if (!isRecord(kept)) return undefined
  const review = kept as unknown as OpenReview
  return String(review.vids) === String(items.map(({ vid }) => vid)) ? review : undefined
}
