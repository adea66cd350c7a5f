/*
 * Builds the launch page from parts in order of dependency: account, settings and resumes come
 * first, because loading and the form read them, and starting a run takes all five. Loading fills
 * the first three, and the form derives from them whether a run is blocked.
 */
import { useRadarNudge } from '@shared/components/radars/useRadarNudge'
import { createLaunchState } from './launchState'
import { useLaunchAccount } from './useLaunchAccount'
import { useLaunchForm } from './useLaunchForm'
import { useLaunchLoad } from './useLaunchLoad'
import { useLaunchResumes } from './useLaunchResumes'
import { useLaunchSettings } from './useLaunchSettings'
import { useLaunchStart } from './useLaunchStart'
import { useOnboarding } from './useOnboarding'
import { useQuickLaunch } from './useQuickLaunch'
import { useRunEnd } from './useRunEnd'
import { useSettingsLeave } from './useSettingsLeave'
import { useSettingsView } from './useSettingsView'

/** The state and the actions of the launch page, which passes them to its components as `launch`. */
export function useLaunchPage() {
  // Loading raises `page.generation`, and the settings compare it to recognise late answers, so
  // both must get this same object.
  const page = createLaunchState()
  const account = useLaunchAccount()
  const settings = useLaunchSettings(page)
  // Passed as a getter, so that the chosen resume follows later selections; a plain value would
  // stay as it was during setup.
  const resumes = useLaunchResumes(() => settings.controller.state.selectedResume)
  const load = useLaunchLoad(page, { account, settings, resumes })
  const view = useSettingsView(page, settings, () => load.loading)
  const leave = useSettingsLeave(page, settings, view)
  const form = useLaunchForm(page, { account, settings, resumes })
  const start = useLaunchStart(page, load, { account, settings, resumes, form })
  const runEnd = useRunEnd(page, account, load)
  const nudge = useRadarNudge(() => start.lastQuery)
  const quick = useQuickLaunch({ page, account, settings, start })
  const onboarding = useOnboarding(account)
  return {
    page,
    account,
    settings,
    resumes,
    load,
    view,
    leave,
    form,
    start,
    runEnd,
    nudge,
    quick,
    onboarding,
  }
}

export type LaunchPage = ReturnType<typeof useLaunchPage>
