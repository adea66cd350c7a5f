import { watch } from 'vue'
import { connectionRepeats, repeatsElsewhere } from '@shared/lib/brokenConnections'
import { serviceUnavailable } from '@shared/lib/serviceAvailability'
import { useOnline } from './useOnline'

/**
 * Calls back when the network or the service is there again; `isBack` is then true. Also calls back when something is
 * answered whose connection broke off before, unless the promise of the last call is still pending. `useLoad` does this by
 * itself after a failure. With `onlyService`, answers of other servers don't count.
 */
export function useReconnect(callback: (isBack: boolean) => unknown, { onlyService = false } = {}): void {
  const online = useOnline()
  let pending: Promise<unknown> | undefined
  watch(
    [
      () => online.value && !serviceUnavailable.value,
      connectionRepeats,
      () => !onlyService && repeatsElsewhere.value,
    ],
    ([isReachable], [wasReachable]) => {
      if (!isReachable || (pending && wasReachable)) return
      const call = Promise.resolve(callback(!wasReachable)).finally(() => {
        if (pending === call) pending = undefined
      })
      pending = call
    },
  )
}
