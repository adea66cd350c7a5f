import type { RouteLocationNormalized, RouterScrollBehavior } from 'vue-router'

interface Options {
  /** Time for the old page to fade out. Scrolling earlier would make it jump. */
  delayMs?: number
  /** Returns true for pages that restore their scroll position themselves. */
  keep?: (to: RouteLocationNormalized) => boolean
}

/**
 * Scrolls to the top of a new page, or to the part that the address names if it is there already; after "Back" to the
 * old position. A changed query doesn't scroll.
 */
export function createPageScrollBehavior({ delayMs = 130, keep }: Options = {}): RouterScrollBehavior {
  return async (to, from, savedPosition) => {
    if (to.path === from.path || keep?.(to)) return false
    await new Promise((resolve) => setTimeout(resolve, delayMs))
    const part = to.hash && document.getElementById(to.hash.slice(1))
    return savedPosition ?? (part ? { el: part } : { top: 0 })
  }
}
