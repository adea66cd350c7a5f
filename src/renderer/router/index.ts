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
    /** Key of the navigation section that the page belongs to. */
    section?: string
    /** The page takes the whole width of the window's column, not only that of a text. */
    wide?: boolean
    /** Users can open the page without signing in. */
    public?: boolean
  }
}
