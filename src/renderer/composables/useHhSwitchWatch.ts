import { onScopeDispose, watch } from 'vue'
import { useRoute } from 'vue-router'
import { isAuthenticated } from '@/auth'
import { useRunStore } from '@/stores/run'
import { activeHhAccount } from '@shared/lib/activeHhAccount'
import { lookForHhSwitch } from '@shared/lib/requireHhAccount'
import { onServerStateEvent } from '@shared/lib/serverStateBus'

/** A click on the window's frame can take the focus away and back. */
const LEAST_ABSENCE_MS = 1000

/**
 * The user can make another HH account active on the website or on a phone. So the window asks which one it is whenever
 * they open another page or come back to the window, and after each switch that doesn't tell. It also asks the sidecar,
 * which has HH accounts of its own.
 */
export function useHhSwitchWatch(): void {
  const route = useRoute()
  const store = useRunStore()
  let leftAt = 0

  function look(): void {
    if (!isAuthenticated()) return
    void lookForHhSwitch()
    if (store.getSidecar()) void store.refreshHhAccounts()
  }
  const onBlur = () => (leftAt = Date.now())
  const onFocus = () => {
    if (Date.now() - leftAt >= LEAST_ABSENCE_MS) look()
  }

  watch(() => route.path, look)
  window.addEventListener('blur', onBlur)
  window.addEventListener('focus', onFocus)
  const stopListening = onServerStateEvent((event) => {
    if (event === 'hh-session-switched' && activeHhAccount.value === undefined) look()
  })
  onScopeDispose(() => {
    window.removeEventListener('blur', onBlur)
    window.removeEventListener('focus', onFocus)
    stopListening()
  })
}
