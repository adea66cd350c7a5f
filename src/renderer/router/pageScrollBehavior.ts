import type { RouteLocationNormalized, RouterScrollBehavior } from 'vue-router'

interface Options {
  /** Time for the old page to fade out. Scrolling earlier would make it jump. */
  delayMs?: number
  /** Returns true for pages that restore their scroll position themselves. */
  keep?: (to: RouteLocationNormalized) => boolean
}

/** How long a page may take to load what it had shown. */
const LOADING_MS = 3000
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/**
 * Scrolls to the top of a new page, or to the part that the address names if it is there already; after "Back" to the
 * old position. A changed query doesn't scroll.
 */
export function createPageScrollBehavior({ delayMs = 130, keep }: Options = {}): RouterScrollBehavior {
  return async (to, from, savedPosition) => {
    if (to.path === from.path || keep?.(to)) return false
    await pause(delayMs)
    if (savedPosition) return (await canReach(savedPosition.top)) && savedPosition
    const part = to.hash && document.getElementById(to.hash.slice(1))
    return part ? { el: part } : { top: 0 }
  }
}

/** On a busy computer the old page is still there after the delay: its length says nothing. See `App.vue`. */
const isOldPageThere = () => document.querySelector('.page-leave-active') !== null

/** Waits until the page is long enough. Returns false when the user has gone on meanwhile. */
async function canReach(top: number): Promise<boolean> {
  const ended = new AbortController()
  const { signal } = ended
  for (const act of ['wheel', 'pointerdown', 'keydown', 'popstate'])
    window.addEventListener(act, () => ended.abort(), { signal, capture: true, passive: true })
  const end = Date.now() + LOADING_MS
  const isShort = () => isOldPageThere() || document.documentElement.scrollHeight - window.innerHeight < top
  while (!signal.aborted && isShort() && Date.now() < end) await pause(30)
  const isFree = !signal.aborted
  ended.abort()
  return isFree
}
