import { readonly, ref } from 'vue'
import type { Router } from 'vue-router'
import { getAuthenticatedAccountId, isAuthenticated } from '@/auth'
import { checkOnboardingGate } from '@/lib/onboardingGate'
import { useLatest } from '@shared/composables/useLatest'

type OnboardingGate = 'checking' | 'show' | 'hide'

const isTyping = () => document.activeElement?.matches('input, textarea') === true

/**
 * Whether to show the introduction. Only the latest check counts: an answer for the previous account is ignored, and so
 * is one that arrives after the user has finished the introduction. While the user is typing, it waits for the next page.
 */
export function useOnboardingGate(router: Pick<Router, 'afterEach'>) {
  const gate = ref<OnboardingGate>('checking')
  const latest = useLatest()
  const nextPage = () =>
    new Promise<void>((resolve) => {
      const stop = router.afterEach(() => {
        stop()
        resolve()
      })
    })

  async function check(pathname: string) {
    const isCurrent = latest.begin()
    gate.value = 'checking'
    const show = await checkOnboardingGate({
      authenticated: isAuthenticated(),
      pathname,
      accountId: getAuthenticatedAccountId(),
    })
    if (show && isCurrent() && isTyping()) await nextPage()
    if (isCurrent()) gate.value = show ? 'show' : 'hide'
  }

  function settle(value: OnboardingGate) {
    latest.cancel()
    gate.value = value
  }

  return {
    gate: readonly(gate),
    check,
    /** Call it when the user has finished or skipped the introduction. */
    finish: () => settle('hide'),
    /** Call it after a sign-out, so that the next account is checked from scratch. */
    forget: () => settle('checking'),
  }
}
