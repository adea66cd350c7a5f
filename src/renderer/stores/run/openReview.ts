import type { HhAccount, ReviewItem } from '@/lib/SidecarClient'
import { sessionRecord } from '@shared/lib/sessionRecord'

interface OpenReview {
  vids: string[]
  unticked: string[]
  hhAccount?: HhAccount['id']
}

/**
 * The list of vacancies from which the user is choosing, so that their choice survives a reload of the window and an
 * expired session. The sidecar has the vacancies.
 */
export const openReview = sessionRecord<OpenReview>('zelvora_open_review')

/** Returns undefined when the user has closed this list, or chosen from another one. */
export function findOpenReview(items: readonly ReviewItem[]): Partial<OpenReview> | undefined {
  const kept = openReview.read()
  return kept.vids && String(kept.vids) === String(items.map(({ vid }) => vid)) ? kept : undefined
}
