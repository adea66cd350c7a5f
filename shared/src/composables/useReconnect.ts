import { watch } from 'vue'
import { connectionRepeats, serviceUnavailable } from '@shared/lib/serviceAvailability'
import { useOnline } from './useOnline'

/**
 * Calls back when the network or the service is there again; `isBack` is then true. Also calls back when something is
 * answered whose connection broke off before. `useLoad` does this by itself after a failure.
 */
export function useReconnect(callback: (isBack: boolean) => unknown): void {
  const online = useOnline()
  watch(
    [() => online.value && !serviceUnavailable.value, connectionRepeats],
    ([isReachable], [wasReachable]) => {
      if (isReachable) callback(!wasReachable)
    },
  )
}
