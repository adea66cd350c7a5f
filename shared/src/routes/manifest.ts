/*
 * Describes as plain data which addresses exist, which front ends have them, and what each one
 * opens. An entry either redirects or loads a component, and its `meta` can differ by front end.
 * Nothing here touches a router: `sharedRoutesFor` selects the entries for one front end and turns
 * them into route records.
 */
import type { Component } from 'vue'
import type { RouteMeta } from 'vue-router'

/** A front end of the service; the desktop window is "desktop". */
export type ShellName = string

/** A page or a redirect, in all front ends that `apps` lists. */
export type SharedRoute = { path: string; apps: readonly ShellName[] } & (
  | { redirect: string }
  | {
      /**
       * Lets a check of `redirect !== undefined` tell the two kinds of entry apart, so TypeScript
       * knows that `component` exists on the other branch.
       */
      redirect?: undefined
      /**
       * A function here is taken to be a lazy loader and is called to fetch the page, so a
       * functional component must not be given directly.
       */
      component: Component | (() => Promise<unknown>)
      meta?: RouteMeta
      /** Replaces `meta` in one front end. */
      metaByApp?: Readonly<Record<ShellName, RouteMeta>>
    }
)

/**
 * Shared by all entries below, so adding a name here adds every one of them to that front end. For
 * a single page, give that entry its own list.
 */
const APPS = ['desktop']

/** The pages that the desktop window shares with the service's other front ends. */
export const SHARED_ROUTES: readonly SharedRoute[] = [
  {
    path: '/replies',
    apps: APPS,
    // The import sits inside a function, so the page's code is fetched when the route is first
    // opened and not at startup.
    component: () => import('@shared/pages/ReplyReport.vue'),
    meta: { section: 'funnel', wide: true },
  },
  {
    path: '/vacancies',
    apps: APPS,
    component: () => import('@shared/pages/Vacancies.vue'),
    meta: { section: 'vacancies', wide: true },
  },
  {
    path: '/applications',
    apps: APPS,
    // The desktop entry replaces `meta` as a whole and isn't merged with it, so `wide` is absent
    // in the desktop window.
    component: () => import('@shared/pages/Applications.vue'),
    meta: { section: 'funnel', wide: true },
    metaByApp: { desktop: { section: 'funnel' } },
  },
  {
    path: '/swipe',
    apps: APPS,
    component: () => import('@shared/pages/SwipeFeed.vue'),
    meta: { section: 'vacancies', wide: true },
  },
  {
    path: '/market',
    apps: APPS,
    component: () => import('@shared/pages/Market.vue'),
    meta: { section: 'vacancies', wide: true },
  },
  {
    path: '/account/profile',
    apps: APPS,
    component: () => import('@shared/pages/AccountProfile.vue'),
    meta: { section: 'account', wide: true },
  },
  {
    path: '/account/ai',
    apps: APPS,
    component: () => import('@shared/pages/AccountAi.vue'),
    meta: { section: 'account', wide: true },
  },
  {
    path: '/account/automation',
    apps: APPS,
    // `/settings` redirects here, so a change of this path must be made there too.
    component: () => import('@shared/pages/AccountAutomation.vue'),
    meta: { section: 'account', wide: true },
  },
  {
    path: '/account',
    apps: APPS,
    // A record of its own and not a parent: the longer `/account/…` paths aren't nested in it, so
    // this component isn't rendered around them.
    component: () => import('@shared/pages/AccountHub.vue'),
    meta: { section: 'account', wide: true },
  },
  {
    path: '/hh-accounts',
    apps: APPS,
    component: () => import('@shared/pages/HhAccounts.vue'),
    meta: { section: 'account', wide: true },
  },
  {
    path: '/link-telegram',
    apps: APPS,
    component: () => import('@shared/pages/LinkTelegram.vue'),
    meta: { section: 'account' },
  },
  {
    path: '/achievements',
    apps: APPS,
    component: () => import('@shared/pages/Achievements.vue'),
    meta: { section: 'account', wide: true },
  },
  {
    path: '/cover-letter',
    apps: APPS,
    component: () => import('@shared/pages/CoverLetter.vue'),
    meta: { section: 'resume' },
  },
  {
    path: '/resume/history',
    apps: APPS,
    component: () => import('@shared/pages/ResumeHistory.vue'),
    meta: { section: 'resume', wide: true },
    metaByApp: { desktop: { section: 'resume' } },
  },
  {
    path: '/roast',
    apps: APPS,
    // `/rewrite` leads here. As the desktop `meta` names only the section, the page isn't marked
    // wide there.
    component: () => import('@shared/pages/ResumeRoast.vue'),
    meta: { section: 'resume', wide: true },
    metaByApp: { desktop: { section: 'resume' } },
  },
  {
    path: '/resume-builder',
    apps: APPS,
    component: () => import('@shared/pages/ResumeBuilder.vue'),
    meta: { section: 'resume', wide: true },
  },
  {
    path: '/checklist',
    apps: APPS,
    component: () => import('@shared/pages/ResumeChecklist.vue'),
    meta: { section: 'resume', wide: true },
  },
  {
    path: '/skill-tests',
    apps: APPS,
    component: () => import('@shared/pages/SkillTests.vue'),
    meta: { section: 'resume' },
  },
  {
    path: '/linkedin-audit',
    apps: APPS,
    // The desktop window files this page under another section. `wide` is repeated because the
    // override would otherwise drop it.
    component: () => import('@shared/pages/LinkedInAudit.vue'),
    meta: { section: 'resume', wide: true },
    metaByApp: { desktop: { section: 'linkedin', wide: true } },
  },
  {
    path: '/linkedin-import',
    apps: APPS,
    component: () => import('@shared/pages/LinkedInImport.vue'),
    meta: { section: 'linkedin', wide: true },
  },
  {
    path: '/radars',
    apps: APPS,
    // Both `/schedule` and `/digest` redirect to this path.
    component: () => import('@shared/pages/Radars.vue'),
    meta: { section: 'run', wide: true },
  },
  { path: '/schedule', apps: APPS, redirect: '/radars' },
  { path: '/digest', apps: APPS, redirect: '/radars' },
  { path: '/rewrite', apps: APPS, redirect: '/roast' },
  { path: '/settings', apps: APPS, redirect: '/account/automation' },
]
