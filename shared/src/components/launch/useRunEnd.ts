import { computed, reactive, readonly, ref, shallowRef, watch } from 'vue'
import type { RunAnnouncement } from '@shared/components/serverRun/runWords'
import type { LaunchState } from './launchState'
import type { LaunchAccount } from './useLaunchAccount'
import type { LaunchLoad } from './useLaunchLoad'

const NO_OUTCOME: RunAnnouncement = { text: '', assertive: false }
/** If a run ended like this, no other can start, and the form already says why. */
const TOLD_BY_FORM = ['hh_limit_paused', 'daily_limit', 'session_expired']

/** Handles the end of the run that the page shows: the form comes back, and the figures are updated. */
export function useRunEnd(page: LaunchState, account: LaunchAccount, load: LaunchLoad) {
  /** How the run has ended, as a text for the user. */
  const outcome = shallowRef(NO_OUTCOME)
  const endState = shallowRef('')
  const lastReport = () => account.dashboard?.last_apply_report
  /** The report that the page had when the run ended. */
  const former = shallowRef(lastReport())
  const reading = ref(false)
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
    former.value = lastReport()
    reading.value = true
    void load.refresh().finally(() => (reading.value = false))
  }

  return reactive({
    outcome: readonly(outcome),
    /** Whether the page has to show `outcome`, because the form that replaces the run's card doesn't tell. */
    needsNotice: computed(() => outcome.value.text !== '' && !TOLD_BY_FORM.includes(endState.value)),
    /** The report of the run that has ended isn't there yet: the last one on the page is about the run before. */
    isReportOutdated: computed(() => lastReport() === former.value),
    /** It is being read. */
    reading: readonly(reading),
    finish,
    forget,
  })
}
