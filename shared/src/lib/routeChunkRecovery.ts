import type { Router } from 'vue-router'
import { showRecoveryDialog, type RecoveryDialog } from './routeChunkDialog'

export const ROUTE_CHUNK_TIMEOUT_MS = 45_000

export { INERT_MARK, OVERLAY_ID } from './routeChunkDialog'

/** How the browsers and the bundler word it when a page's code does not arrive. */
export const CHUNK_ERROR_MARKERS = [
  'chunkloaderror',
  'failed to fetch dynamically imported module',
  'error loading dynamically imported module',
  'importing a module script failed',
  'loading chunk',
  'unable to preload css',
]

/** A load that hung: the browser would only join it again, so it takes a reload to start it anew. */
class ChunkTimeoutError extends Error {}

export function isRouteChunkLoadError(error: unknown): boolean {
  const text = (error instanceof Error ? `${error.name} ${error.message}` : String(error)).toLowerCase()
  return CHUNK_ERROR_MARKERS.some((marker) => text.includes(marker))
}

/** The same page loader, except that a load which hangs fails after a while. */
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
  navigate?: (address: string) => void
}

/**
 * Shows a dialog when a page's code cannot be loaded. The page that was open stays underneath with all that was typed
 * there; loading again is the user's decision. Answers its uninstaller.
 */
export function installRouteChunkRecovery(
  router: Pick<Router, 'onError' | 'afterEach' | 'resolve'>,
  options: RecoveryOptions = {},
): () => void {
  const page = options.document ?? document
  const view = page.defaultView ?? window
  const reload = options.reload ?? (() => view.location.reload())
  const navigate = options.navigate ?? ((address: string) => view.location.assign(address))
  let dialog: RecoveryDialog | undefined

  const close = () => {
    dialog?.close()
    dialog = undefined
  }
  const removeHooks = [
    router.onError((error, to, from) => {
      if (!isRouteChunkLoadError(error)) return
      if (dialog) return dialog.allowRetry()
      const target = from.matched?.length && to.fullPath ? router.resolve(to.fullPath).href : undefined
      const retry = () => {
        if (!target) return reload()
        // A retry that failed leaves the window at the target's address, where going there again does nothing.
        const isThere = new URL(target, view.location.href).href === view.location.href
        if (!isThere) navigate(target)
        if (isThere || error instanceof ChunkTimeoutError) reload()
      }
      dialog = showRecoveryDialog(page, { retry, stay: close })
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
