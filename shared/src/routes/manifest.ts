import type { Component } from 'vue'
import type { RouteMeta } from 'vue-router'

/** A front end of the service; the desktop window is "desktop". */
export type ShellName = string

/** A page, or a path that leads elsewhere, in every front end that `apps` names. */
export type SharedRoute = { path: string; apps: readonly ShellName[] } & (
  | { redirect: string }
  | {
      redirect?: undefined
      component: Component | (() => Promise<unknown>)
      meta?: RouteMeta
      /** For one front end, in place of `meta`. */
      metaByApp?: Readonly<Record<ShellName, RouteMeta>>
    }
)

/** The pages that the desktop window shares with the service's other front ends. */
export const SHARED_ROUTES: readonly SharedRoute[] = []
