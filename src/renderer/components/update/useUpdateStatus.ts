import { onMounted, onScopeDispose, readonly, type Ref, ref } from 'vue'
import { offeredByDesktop } from '@/lib/desktopBridge'
import { type DesktopUpdateStatus, EMPTY_DESKTOP_UPDATE_STATUS } from '../../../bridge/channels'

/**
 * The host's update status: requested once on mount, then updated by the host's events. A status with an older revision
 * is ignored, because the answer to the request can arrive after a newer event.
 */
export function useUpdateStatus(
  onChange?: (now: DesktopUpdateStatus, before: DesktopUpdateStatus) => void,
): Readonly<Ref<DesktopUpdateStatus>> {
  const status = ref<DesktopUpdateStatus>(EMPTY_DESKTOP_UPDATE_STATUS)
  let unsubscribe: (() => void) | undefined

  function accept(next: DesktopUpdateStatus) {
    if (next.revision < status.value.revision) return
    const before = status.value
    status.value = next
    onChange?.(next, before)
  }

  onMounted(() => {
    const desktop = offeredByDesktop()
    unsubscribe = desktop.onUpdateStatus?.(accept)
    desktop.getUpdateStatus?.().then(accept, () => {})
  })
  onScopeDispose(() => unsubscribe?.())

  return readonly(status)
}
