import { dateText } from '@shared/utils/localeText'
import { type Release, RELEASE_NOTES } from './releaseNotes'

/** Stores the id of the newest release that was shown on this computer, for all its users. */
export const WHATS_NEW_SEEN_KEY = 'yvo_whats_new_seen'

const MAX_SHOWN = 4

/** Newest first. */
export const WHATS_NEW_RELEASES = RELEASE_NOTES.toSorted((a, b) => Number(a.id < b.id) - Number(a.id > b.id))
export const LATEST_WHATS_NEW_ID = WHATS_NEW_RELEASES[0]?.id ?? ''

type SeenRelease = { available: false } | { available: true; id: string | null }

export function readSeenRelease(): SeenRelease {
  try {
    return { available: true, id: localStorage.getItem(WHATS_NEW_SEEN_KEY) }
  } catch {
    return { available: false }
  }
}

/** Returns false when the id could not be stored. */
export function markWhatsNewSeen(id = LATEST_WHATS_NEW_ID): boolean {
  try {
    localStorage.setItem(WHATS_NEW_SEEN_KEY, id)
    return true
  } catch {
    return false
  }
}

export function unreadReleases(
  seenId: string | null,
  releases: readonly Release[] = WHATS_NEW_RELEASES,
): readonly Release[] {
  return seenId === null ? releases : releases.filter(({ id }) => id > seenId)
}

/** Returns the unread releases to show, and the number of older ones that are left out. */
export function resolveWhatsNew(): { releases: readonly Release[]; hidden: number } {
  const seen = readSeenRelease()
  // Without storage, the same notes would be shown at every start.
  if (!seen.available) return { releases: [], hidden: 0 }
  const unread = unreadReleases(seen.id)
  return { releases: unread.slice(0, MAX_SHOWN), hidden: Math.max(0, unread.length - MAX_SHOWN) }
}

/** "4 сентября 2026" or "September 4, 2026". A text that isn't a date is returned unchanged. */
export function formatReleaseDate(id: string): string {
  return (/^\d{4}-\d\d-\d\d$/.test(id) && dateText(id, 'longDate')) || id
}
