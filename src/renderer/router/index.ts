import { createRouter, createWebHashHistory, type Router } from 'vue-router'
import { createPageScrollBehavior } from './pageScrollBehavior'
import { routes } from './routes'

export { installAuthGuard, installSessionEndHandler } from './authGuard'
export { routes }

export const scrollBehavior = createPageScrollBehavior()

export function createAppRouter(): Router {
  return createRouter({ history: createWebHashHistory(), routes, scrollBehavior })
}

declare module 'vue-router' {
  interface RouteMeta {
    /** The navigation section that the page belongs to. */
    section?: string
    wide?: boolean
    /** Open without a sign-in. */
    public?: boolean
  }
}
