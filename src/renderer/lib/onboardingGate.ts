import { api } from '@shared/api'
import { isServicePath } from '@shared/constants/servicePaths'
import { quietly } from '@shared/utils/quietly'

/** "1": the introduction was completed. "pending": it was completed here, but the service doesn't know yet. */
type Completion = '1' | 'pending'

interface GateInput {
  authenticated: boolean
  pathname: string
  accountId: string | null
}

/** Returns whether to show the introduction. Never throws; when in doubt, it isn't shown. */
export async function checkOnboardingGate({
  authenticated,
  pathname,
  accountId,
}: GateInput): Promise<boolean> {
  if (!authenticated || isServicePath(pathname)) return false
  const known = readCompletion(accountId)
  if (known === 'pending') await tellService(accountId)
  if (known) return false
  try {
    const { desktop_wizard_done: done } = await api.getOnboardingState()
    if (done === true) remember(accountId, '1')
    return done === false
  } catch {
    return false
  }
}

/** Hides the introduction on this computer for good, even if the service can't be reached now. */
export async function markDesktopOnboardingComplete(accountId: string | null): Promise<void> {
  remember(accountId, 'pending')
  await tellService(accountId)
}

async function tellService(accountId: string | null): Promise<void> {
  try {
    await api.completeDesktopOnboarding()
  } catch {
    return // the next check tries again
  }
  remember(accountId, '1')
}

const keyOf = (accountId: string) => `yvo_desktop_onboarded:${accountId}`

function readCompletion(accountId: string | null): Completion | undefined {
  if (accountId === null) return undefined
  const value = quietly(() => localStorage.getItem(keyOf(accountId)))
  return value === '1' || value === 'pending' ? value : undefined
}

function remember(accountId: string | null, completion: Completion): void {
  // Without storage the service alone decides.
  if (accountId !== null) quietly(() => localStorage.setItem(keyOf(accountId), completion))
}
