import { shallowRef, toRaw } from 'vue'
import type { PlatformKey, SidecarClient } from '@/lib/SidecarClient'
import { useRunStore } from '@/stores/run'

/**
 * A board's session has expired when the last run says so. The sidecar goes on calling it saved, and the run's result
 * stays after the user has signed in again: so it is noted here, for this visit of home and the next ones.
 */

const store = useRunStore()
/** The result after which the user began to sign in again … */
const begun = shallowRef<object | null>(null)
/** … and the one after which they did. */
const renewed = shallowRef<object | null>(null)

const lastResult = () => toRaw(store.state.result)

export function isSessionExpired(platform: PlatformKey): boolean {
  const { platform: last, result } = store.state
  return last === platform && result?.stop_reason === 'auth_required' && renewed.value !== lastResult()
}

export function noteSignInBegun(platform: PlatformKey): void {
  if (isSessionExpired(platform)) begun.value = lastResult()
}

export function noteSignedIn(platform: PlatformKey): void {
  if (isSessionExpired(platform)) renewed.value = lastResult()
}

/** The user may have finished the sign-in while another page was open. */
export async function catchUpWithSignIn(client: SidecarClient): Promise<void> {
  const { platform } = store.state
  if (!isSessionExpired(platform) || begun.value !== lastResult()) return
  const status = await client.loginStatus(platform).catch(() => null)
  if (status && !status.running && status.last?.ok) noteSignedIn(platform)
}
