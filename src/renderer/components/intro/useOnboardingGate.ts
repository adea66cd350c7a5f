import { readonly, ref } from 'vue'
import { getAuthenticatedAccountId, isAuthenticated } from '@/auth'
import { checkOnboardingGate } from '@/lib/onboardingGate'
import { useLatest } from '@shared/composables/useLatest'

export type OnboardingGate = 'checking' | 'show' | 'hide'

/**
 * Whether the introduction is shown. Only the latest check counts: an answer for the former account must open nothing,
 * and none may bring back what was just finished.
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
    /** The user went through it. */
    finish: () => settle('hide'),
    /** The user signed out: the next one starts anew. */
    forget: () => settle('checking'),
  }
}
