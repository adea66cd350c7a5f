import { reactive, readonly, shallowRef, watch } from 'vue'
import type { RunAnnouncement } from '@shared/components/serverRun/runWords'
import type { LaunchState } from './launchState'
import type { LaunchLoad } from './useLaunchLoad'

const NO_OUTCOME: RunAnnouncement = { text: '', assertive: false }

/** What happens when the run that the page follows has ended: the form comes back, and newer figures are loaded. */
export function useRunEnd(page: LaunchState, load: LaunchLoad) {
  /** What a screen reader says about the end, when the card of the run is already gone. */
  const outcome = shallowRef(NO_OUTCOME)
  watch(
    () => page.taskActive,
    (active) => {
      if (active) outcome.value = NO_OUTCOME
    },
    { flush: 'sync' },
  )

  function finish(announcement: RunAnnouncement = NO_OUTCOME): void {
    outcome.value = announcement
    page.taskActive = false
    void load.refresh()
  }

  return reactive({ outcome: readonly(outcome), finish })
}
