import { inject, type InjectionKey, onMounted, provide, watch } from 'vue'
import { useRunStore } from '@/stores/run'
import { useBoardConnections } from './useBoardConnections'
import { useHhAccountSettings } from './useHhAccountSettings'
import { useLaunch } from './useLaunch'
import { useLinkedInLetter } from './useLinkedInLetter'
import { useLinkedInSchedule } from './useLinkedInSchedule'
import { useReviewPicks } from './useReviewPicks'

type Launcher = ReturnType<typeof createLauncher>

const LAUNCHER: InjectionKey<Launcher> = Symbol('launcher')

function createLauncher() {
  const accounts = useHhAccountSettings()
  const boards = useBoardConnections()
  const linkedInLetter = useLinkedInLetter()
  const schedule = useLinkedInSchedule()
  const launch = useLaunch({ boards, accounts, linkedInLetter })
  return { accounts, boards, linkedInLetter, schedule, launch, picks: useReviewPicks() }
}

/**
 * Creates the state of the launch page that the run store doesn't keep: the sign-ins of the boards and the settings
 * that the sidecar stores for them. It is loaded when the page opens, and a board's own part whenever that board is
 * chosen.
 */
export function provideLauncher(): Launcher {
  const store = useRunStore()
  const launcher = createLauncher()
  provide(LAUNCHER, launcher)

  watch(
    () => store.form.platform,
    (platform) => {
      if (platform === 'avito') void store.ensureAvitoFilters()
      if (platform !== 'linkedin') return
      void store.ensureLinkedInFilters()
      void launcher.linkedInLetter.loadLinkedinCoverSettings()
      void launcher.schedule.loadLinkedinSchedule()
    },
    { immediate: true },
  )
  onMounted(() => launcher.boards.refreshPlatformSessions())
  return launcher
}

/** Returns that state in any component of the launch page. */
export function useLauncher(): Launcher {
  const launcher = inject(LAUNCHER)
  if (!launcher) throw new Error('This part belongs to the launch page.')
  return launcher
}
