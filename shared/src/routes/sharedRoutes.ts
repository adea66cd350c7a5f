/*
 * Turns the manifest into vue-router records for one front end, keeping the manifest's order.
 */
import type { Component } from 'vue'
import type { RouteRecordRaw } from 'vue-router'
import { withChunkTimeout } from '@shared/lib/routeChunkRecovery'
import { SHARED_ROUTES, type SharedRoute, type ShellName } from './manifest'

export { SHARED_ROUTES, type SharedRoute, type ShellName }

/** Returns the routes of the shared pages for one front end. */
export function sharedRoutesFor(
  app: ShellName,
  manifest: readonly SharedRoute[] = SHARED_ROUTES,
): RouteRecordRaw[] {
  return manifest
    .filter(({ apps }) => apps.includes(app))
    .map((route): RouteRecordRaw => {
      // Redirects leave early, as they have neither a component nor `meta`.
      if (route.redirect !== undefined) return { path: route.path, redirect: route.redirect }
      const { path, component } = route
      // An override wins outright; its fields aren't merged with the general ones.
      const meta = route.metaByApp?.[app] ?? route.meta
      // Only loader functions get the timeout wrapper, and `meta` is left out entirely when
      // undefined.
      return {
        path,
        component:
          typeof component === 'function'
            ? withChunkTimeout(component as () => Promise<Component>)
            : component,
        ...(meta && { meta }),
      }
    })
}
