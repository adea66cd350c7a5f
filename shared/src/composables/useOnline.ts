/*
 * Mirrors the browser's `online` and `offline` events in a read-only ref; one abort signal removes
 * both listeners when the surrounding scope ends.
 */
import { getCurrentScope, onScopeDispose, readonly, type Ref, ref } from 'vue'

/** Whether the browser reports a network connection. */
export function useOnline(): Readonly<Ref<boolean>> {
  // Only an explicit false counts as offline.
  const online = ref(navigator.onLine !== false)
  const listening = new AbortController()
  const listen = (event: string, state: boolean) =>
    window.addEventListener(event, () => (online.value = state), { signal: listening.signal })
  listen('online', true)
  listen('offline', false)
  if (getCurrentScope()) onScopeDispose(() => listening.abort())
  return readonly(online)
}
