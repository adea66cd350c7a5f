import { inject } from 'vue'
import { routerKey } from 'vue-router'

/** Navigation for click handlers. It also works where no router is at hand. Call it during setup. */
export function useSafeNavigate(): (path: string) => void {
  const router = inject(routerKey, undefined)
  return (path) => {
    if (!path) return
    if (router) {
      // A page that doesn't load has its own dialog.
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
