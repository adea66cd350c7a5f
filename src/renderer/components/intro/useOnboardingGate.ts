import { readonly, ref } from 'vue'
import { getAuthenticatedAccountId, isAuthenticated } from '@/auth'
import { checkOnboardingGate } from '@/lib/onboardingGate'
import { useLatest } from '@shared/composables/useLatest'

type OnboardingGate = 'checking' | 'show' | 'hide'

/**
 * Whether to show the introduction. Only the latest check counts: an answer for the previous account is ignored, and so
 * is one that arrives after the user has finished the introduction.
 */
export function useOnboardingGate() {
  const gate = ref<OnboardingGate>('checking')
  const latest = useLatest()

  async function check(pathname: string) {
    const isCurrent = latest.begin()
    gate.value = 'checking'
    const show = await checkOnboardingGate({
      authenticated: isAuthenticated(),
      pathname,
      accountId: getAuthenticatedAccountId(),
    })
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
