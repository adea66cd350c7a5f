import { inject } from 'vue'
import { routerKey } from 'vue-router'

/** Returns a function for click handlers that opens a page. It also works without a router. Call it in `setup`. */
export function useSafeNavigate(): (path: string) => void {
  const router = inject(routerKey, undefined)
  return (path) => {
    if (!path) return
    if (router) {
      // `routeChunkRecovery` shows a dialog if the page doesn't load.
      router.push(path).catch(() => {})
      return
    }
    if (typeof window === 'undefined') return
    const { location } = window
    if (location.protocol === 'file:' || location.hash.startsWith('#/')) {
      location.hash = path.startsWith('#') ? path : `#${path}`
    } else {
      location.assign(path.replace(/^#/, ''))
    }
  }
}
