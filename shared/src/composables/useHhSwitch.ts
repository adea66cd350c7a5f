import { onScopeDispose } from 'vue'
import { onServerStateEvent } from '@shared/lib/serverStateBus'

/** Calls back when another HH account has become active. `useLoad` can load again by itself: see `perHhAccount`. */
export function useHhSwitch(callback: () => unknown): void {
  onScopeDispose(
    onServerStateEvent((event) => {
      if (event === 'hh-session-switched') callback()
    }),
  )
}
