import { watch } from 'vue'
import { serviceUnavailable } from '@shared/lib/serviceAvailability'
import { useOnline } from './useOnline'

/** Calls back when the network or the service is there again. `useLoad` does this by itself after a failure. */
export function useReconnect(callback: () => unknown): void {
  const online = useOnline()
  watch(
    () => online.value && !serviceUnavailable.value,
    (isReachable) => {
      if (isReachable) callback()
    },
  )
}
