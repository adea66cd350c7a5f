import type { Router } from 'vue-router'
import { leaveWithoutQuestion } from './leaveQuestion'
import { type RecoveryDialog, showRecoveryDialog } from './routeChunkDialog'

export const ROUTE_CHUNK_TIMEOUT_MS = 45_000

export { INERT_MARK, OVERLAY_ID } from './routeChunkDialog'

/** Parts of the messages with which browsers and the bundler report code that didn't load. */
export const CHUNK_ERROR_MARKERS = [
  'chunkloaderror',
  'failed to fetch dynamically imported module',
  'error loading dynamically imported module',
  'importing a module script failed',
  'loading chunk',
  'unable to preload css',
]

/** A load that hung. Another `import()` would wait for the same request, so only a reload of the window helps. */
class ChunkTimeoutError extends Error {}

export function isRouteChunkLoadError(error: unknown): boolean {
  const text = (error instanceof Error ? `${error.name} ${error.message}` : String(error)).toLowerCase()
  return CHUNK_ERROR_MARKERS.some((marker) => text.includes(marker))
}

/** Wraps a page's loader: a load that hangs fails after a while. */
export function withChunkTimeout<T>(
  factory: () => Promise<T>,
  timeoutMs = ROUTE_CHUNK_TIMEOUT_MS,
): () => Promise<T> {
  const load = () => {
    let timer: ReturnType<typeof setTimeout>
    const timeout = new Promise<never>((_resolve, reject) => {
      const seconds = Math.round(timeoutMs / 1000)
      timer = setTimeout(
        () => reject(new ChunkTimeoutError(`Loading chunk timed out after ${seconds}s`)),
        timeoutMs,
      )
    })
    return Promise.race([factory(), timeout]).finally(() => clearTimeout(timer))
  }
  return Object.defineProperty(load, 'name', { value: factory.name })
}

interface RecoveryOptions {
  document?: Document
  reload?: () => void
  /** Sets the window's address before a reload. */
  navigate?: (address: string) => void
}

/**
 * Shows a dialog when a page's code can't be loaded. The current page stays open underneath, with everything typed
 * there, until the user tries again. Returns the function that uninstalls it.
 */
export function installRouteChunkRecovery(
  router: Pick<Router, 'onError' | 'afterEach' | 'resolve' | 'push'>,
  options: RecoveryOptions = {},
): () => void {
  const page = options.document ?? document
  const view = page.defaultView ?? window
  const reload = options.reload ?? (() => view.location.reload())
  const navigate = options.navigate ?? ((address: string) => view.history.pushState(null, '', address))
  let dialog: RecoveryDialog | undefined
  let needsReload = false
  let endAttempt = () => {}

  const close = () => {
    endAttempt()
    dialog?.close()
    dialog = undefined
  }
  /** The first attempt has already asked about unsaved work, so this one doesn't. */
  const openAgain = (path: string) =>
    leaveWithoutQuestion(() => {
      const givenUp = new Promise<void>((resolve) => (endAttempt = resolve))
      return Promise.race([givenUp, router.push(path).catch(() => {})])
    })

  const removeHooks = [
    router.onError((error, to, from) => {
      if (!isRouteChunkLoadError(error)) return
      // If a retry fails too, the window's files may have been replaced: only a reload finds the new ones.
      needsReload = dialog !== undefined || error instanceof ChunkTimeoutError
      if (dialog) return dialog.allowRetry()
      let isMoved = false
      const retry = () => {
        if (!from.matched?.length || !to.fullPath) return reload()
        if (!needsReload) return void openAgain(to.fullPath)
        if (!isMoved) navigate(router.resolve(to.fullPath).href)
        isMoved = true
        reload()
        // The user can decline it, because of unsaved work.
        dialog?.allowRetry()
      }
      const stay = () => {
        close()
        // The reload was declined, and has left the other page's address.
        if (isMoved) view.history.back()
        // This replaces an attempt that is still under way.
        else if (from.matched?.length) router.push(from.fullPath).catch(() => {})
      }
      dialog = showRecoveryDialog(page, { retry, stay })
    }),
    router.afterEach((_to, _from, failure) => {
      if (!failure) close()
    }),
  ]
  return () => {
    for (const remove of removeHooks) remove()
    close()
  }
}
