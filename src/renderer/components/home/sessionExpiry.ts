import { shallowRef, toRaw } from 'vue'
import type { PlatformKey, SidecarClient } from '@/lib/SidecarClient'
import { useRunStore } from '@/stores/run'

/**
 * Whether a board's session has expired. Only the result of the last run shows this: the sidecar still reports the
 * session as saved. The result stays after the user has signed in again, so the new sign-in is remembered here,
 * across visits of the page.
 */

const store = useRunStore()
/** The run result that was shown when the user started to sign in again. */
const begun = shallowRef<object | null>(null)
/** The run result that was shown when that sign-in succeeded. */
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

/** Call it when the page opens: the sign-in may have ended while another page was open. */
export async function checkSignInOutcome(client: SidecarClient): Promise<void> {
  const { platform } = store.state
  if (!isSessionExpired(platform) || begun.value !== lastResult()) return
  const status = await client.loginStatus(platform).catch(() => null)
  if (status && !status.running && status.last?.ok) noteSignedIn(platform)
}
