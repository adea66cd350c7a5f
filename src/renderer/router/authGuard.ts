import type { Router } from 'vue-router'
import { AUTH_REQUIRED_EVENT, checkTokenAge, isAuthenticated, looksExpired } from '@/auth'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { leaveWithoutQuestion } from '@shared/lib/leaveQuestion'

const SIGN_IN_PAGE = '/login'

/** Redirects signed-out users to the sign-in page, and signed-in users away from it. */
export function installAuthGuard(router: Router): void {
  router.beforeEach((to) => {
    // If the check ends the session, `installSessionEndHandler` opens the sign-in page.
    if (!to.meta.public && looksExpired()) return checkTokenAge().then(isAuthenticated)
    const signedIn = isAuthenticated()
    if (!signedIn && !to.meta.public) return SIGN_IN_PAGE
    if (signedIn && to.path === SIGN_IN_PAGE) return '/'
    return true
  })
}

/** Opens the sign-in page when the session ends. */
export function installSessionEndHandler(router: Router): void {
  window.addEventListener(AUTH_REQUIRED_EVENT, () => void leaveEndedSession(router))
}

/** The message stays until the next sign-in: the user may be away when the session ends. */
async function leaveEndedSession(router: Router): Promise<void> {
  const { info, dismiss } = useToast()
  const message = info(t('Сессия истекла. Войди ещё раз.'), { duration: 24 * 60 * 60_000 })
  const stop = router.afterEach(({ path }, _from, failure) => {
    if (failure || path === SIGN_IN_PAGE) return
    dismiss(message)
    stop()
  })
  // Unsaved changes can't be saved any more, so no page may ask about them.
  await leaveWithoutQuestion(() => router.replace(SIGN_IN_PAGE))
}
