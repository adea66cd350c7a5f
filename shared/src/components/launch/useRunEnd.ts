import { computed, reactive, readonly, shallowRef, watch } from 'vue'
import type { RunAnnouncement } from '@shared/components/serverRun/runWords'
import type { LaunchState } from './launchState'
import type { LaunchLoad } from './useLaunchLoad'

const NO_OUTCOME: RunAnnouncement = { text: '', assertive: false }
/** After these ends no run can start, and the form says why. */
const TOLD_BY_FORM = ['hh_limit_paused', 'daily_limit', 'session_expired']

/** What happens when the run that the page follows has ended: the form comes back, and newer figures are loaded. */
export function useRunEnd(page: LaunchState, load: LaunchLoad) {
  /** What a screen reader says about the end, when the card of the run is already gone. */
  const outcome = shallowRef(NO_OUTCOME)
  const endState = shallowRef('')
  const forget = () => (outcome.value = NO_OUTCOME)
  watch(
    () => page.taskActive,
    (active) => {
      if (active) forget()
    },
    { flush: 'sync' },
  )

  function finish(state: string, announcement: RunAnnouncement = NO_OUTCOME): void {
    endState.value = state
    outcome.value = announcement
    page.taskActive = false
    void load.refresh()
  }

  return reactive({
    outcome: readonly(outcome),
    /** The form, which takes the place of the run's card, doesn't show how the run has ended. */
    needsNotice: computed(() => outcome.value.text !== '' && !TOLD_BY_FORM.includes(endState.value)),
    finish,
    forget,
  })
}
