import type { RouteLocationNormalized, RouterScrollBehavior } from 'vue-router'

interface Options {
  /** The old page fades out first; scrolling earlier would move it under the reader's eyes. */
  delayMs?: number
  /** Pages that put themselves back where they were. */
  keep?: (to: RouteLocationNormalized) => boolean
}

/** A new page starts at its top, a page come back to where it was left; a changed query moves nothing. */
export function createPageScrollBehavior({ delayMs = 130, keep }: Options = {}): RouterScrollBehavior {
  return async (to, from, savedPosition) => {
    if (to.path === from.path || keep?.(to)) return false
    await new Promise((resolve) => setTimeout(resolve, delayMs))
    return savedPosition ?? { top: 0 }
  }
}
