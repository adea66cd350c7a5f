import type { Router } from 'vue-router'
import { isAuthenticated } from '@/auth'

/** Signed out, only public pages open; signed in, the sign-in page leads home. */
export function installAuthGuard(router: Router): void {
  router.beforeEach((to) => {
    const signedIn = isAuthenticated()
    if (!signedIn && !to.meta.public) return '/login'
    if (signedIn && to.path === '/login') return '/'
    return true
  })
}
