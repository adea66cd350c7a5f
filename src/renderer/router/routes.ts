import type { RouteRecordRaw } from 'vue-router'
import HomePage from '@/pages/HomePage.vue'
import { withChunkTimeout } from '@shared/lib/routeChunkRecovery'
import { sharedRoutesFor } from '@shared/routes/sharedRoutes'

/** The window's own pages, then those shared with the service's other front ends. Unknown addresses lead home. */
export const routes: RouteRecordRaw[] = [
  {
    path: '/login',
    component: withChunkTimeout(() => import('@/pages/LoginPage.vue')),
    meta: { public: true },
  },
  { path: '/', component: HomePage, meta: { section: 'home' } },
  {
    path: '/run',
    component: withChunkTimeout(() => import('@/pages/LocalRunPage.vue')),
    meta: { section: 'run' },
  },
  {
    path: '/linkedin-answers',
    component: withChunkTimeout(() => import('@/pages/LinkedInAnswersPage.vue')),
    meta: { section: 'linkedin' },
  },
  {
    path: '/linkedin-writing',
    component: withChunkTimeout(() => import('@/pages/LinkedInWritingPage.vue')),
    meta: { section: 'linkedin', wide: true },
  },
  {
    path: '/networking',
    component: withChunkTimeout(() => import('@/pages/NetworkingPage.vue')),
    meta: { section: 'linkedin' },
  },
  {
    path: '/funnel',
    component: withChunkTimeout(() => import('@/pages/FunnelPage.vue')),
    meta: { section: 'funnel', wide: true },
  },
  {
    path: '/platform',
    component: withChunkTimeout(() => import('@/pages/ServerRunPage.vue')),
    meta: { section: 'run', wide: true },
  },
  ...sharedRoutesFor('desktop'),
  { path: '/:pathMatch(.*)*', redirect: '/' },
]
