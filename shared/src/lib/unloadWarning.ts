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
