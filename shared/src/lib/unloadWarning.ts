import { isForcedReload } from '@shared/utils/externalLinks'

/**
 * Makes the window ask its user before it closes or reloads while `hasUnsaved` returns true. Returns a function that
 * ends that.
 */
export function warnBeforeUnload(hasUnsaved: () => boolean): () => void {
  const onBeforeUnload = (event: BeforeUnloadEvent) => {
    if (!isForcedReload() && hasUnsaved()) event.preventDefault()
  }
  window.addEventListener('beforeunload', onBeforeUnload)
  return () => window.removeEventListener('beforeunload', onBeforeUnload)
}

const drafts = new Set<() => boolean>()

/**
 * The same for drafts that are kept while their user looks at other pages. A sign-out drops them, so it asks as well:
 * see `hasDrafts`.
 */
export function warnBeforeDraftLoss(hasDraft: () => boolean): () => void {
  const stopWarnings = [warnBeforeUnload(hasDraft), warnBeforeSignOut(hasDraft)]
  return () => stopWarnings.forEach((stop) => stop())
}

/** Only for the sign-out: for drafts that are stored until then. */
export function warnBeforeSignOut(hasDraft: () => boolean): () => void {
  drafts.add(hasDraft)
  return () => void drafts.delete(hasDraft)
}

export const hasDrafts = (): boolean => [...drafts].some((hasDraft) => hasDraft())
