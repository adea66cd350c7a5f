import { computed, reactive, ref, watch } from 'vue'
import { applicationUrl } from '@/lib/linkedinAnswers'
import { clampTargetVacancies, isValidTargetVacancies, runStartError } from '@/lib/runMessages'
import { type StartResult, useRunStore } from '@/stores/run'
import { useToast } from '@shared/composables/useToast'
import { isStillHhAccount } from './isStillHhAccount'
import type { useBoardConnections } from './useBoardConnections'
import type { useHhAccountSettings } from './useHhAccountSettings'
import type { useLinkedInLetter } from './useLinkedInLetter'

/** The sidecar may answer within a double-click, whose second click would add the same task again. */
const DOUBLE_PRESS_MS = 700

interface Settings {
  boards: ReturnType<typeof useBoardConnections>
  accounts: ReturnType<typeof useHhAccountSettings>
  linkedInLetter: ReturnType<typeof useLinkedInLetter>
}

/** The start button of the launch form: when it is enabled, and what it starts. */
export function useLaunch({ boards, accounts, linkedInLetter }: Settings) {
  const store = useRunStore()
  const toast = useToast()

  /** The sidecar can't collect vacancies beside other tasks. The user's choice holds again when they have ended. */
  const reviewMode = computed({
    get: () => store.reviewFirst && !store.hasScheduledTasks,
    set: (on) => (store.reviewFirst = on),
  })
  const submitting = ref(false)
  /**
   * True from the click until the store has answered. The board, the account and the resume can't be changed
   * meanwhile.
   */
  const locked = computed(() => submitting.value || store.starting)

  /** HH filters are read while the window connects. Their state matters only once that has failed. */
  const hhFiltersMissed = ref(false)
  watch(
    () => store.platformFiltersState.hh,
    (state) => {
      if (state === 'error' || state === 'ready') hhFiltersMissed.value = state === 'error'
    },
    { immediate: true },
  )
  const filterHydration = computed(() => {
    const { platform } = store.form
    return platform === 'hh' && !hhFiltersMissed.value ? 'ready' : store.platformFiltersState[platform]
  })

  const hasSearch = computed(
    () => store.form.query.trim() !== '' && isValidTargetVacancies(store.form.targetVacancies),
  )
  /** What still has to be done before the start. */
  const missing = computed(() => {
    if (boards.loading || boards.failed) return null
    if (!boards.isPlatformConnected(store.form.platform)) return 'board'
    if (!store.form.query.trim()) return 'query'
    if (!isValidTargetVacancies(store.form.targetVacancies)) return 'count'
    if (store.form.platform !== 'hh') return null
    return !accounts.letter.ready ? 'letter' : boards.excluding ? 'companies' : null
  })
  const canStart = computed(
    () =>
      boards.isPlatformConnected(store.form.platform) &&
      filterHydration.value === 'ready' &&
      !locked.value &&
      !accounts.saving &&
      hasSearch.value &&
      (store.form.platform !== 'hh' ||
        (store.hhAccounts.list !== null && accounts.letter.ready && !boards.awaitsExclusions)),
  )

  async function retryPlatformFilters(): Promise<void> {
    const { platform } = store.form
    if (platform === 'hh') await store.ensureHhFilters()
    else if (platform === 'linkedin') await store.ensureLinkedInFilters()
    else await store.ensureAvitoFilters()
  }

  async function start(): Promise<void> {
    if (!canStart.value) return
    submitting.value = true
    const addsTask = store.hasScheduledTasks
    const shownAccount = accounts.active?.id
    try {
      // The query can be edited while the letter is being saved, so check it again.
      if (!(await saveLetter()) || !hasSearch.value) return
      if (store.form.platform === 'hh' && !(await isStillHhAccount(shownAccount))) return
      // A task that has started meanwhile must not turn a collection into applications.
      const result = await (store.reviewFirst && !addsTask ? collect() : store.startApply())
      if (result.ok) {
        await new Promise((resolve) => setTimeout(resolve, DOUBLE_PRESS_MS))
        return
      }
      showError(result)
    } finally {
      submitting.value = false
    }
  }

  async function saveLetter(): Promise<boolean> {
    if (store.form.platform === 'hh' && accounts.active && accounts.letter.dirty) {
      return accounts.saveHhCoverSettings(false)
    }
    return store.form.platform !== 'linkedin' || saveLinkedInLetter()
  }

  const saveLinkedInLetter = async () =>
    !linkedInLetter.letter.dirty || (await linkedInLetter.saveLinkedinCoverSettings(false))

  async function collect(): Promise<StartResult> {
    const { query, targetVacancies, platform } = store.form
    // The collect request has no pace settings: the sidecar uses the ones it stored last.
    await store.persistRunSettings()
    return store.reviewCollect({
      query: query.trim(),
      target_vacancies: clampTargetVacancies(targetVacancies),
      platform,
    })
  }

  /** Applies again to a vacancy whose questions the user has answered. */
  async function retryLinkedInAnswers(url: string, check: boolean): Promise<void> {
    if (!applicationUrl(url) || store.running || locked.value || store.hasScheduledTasks) return
    submitting.value = true
    try {
      if (await saveLinkedInLetter()) showError(await store.retryLinkedInVacancy(url, check))
    } finally {
      submitting.value = false
    }
  }

  function showError(result: StartResult): void {
    if (!result.ok && result.error !== 'starting') {
      toast.error(runStartError(store.form.platform, result.error))
    }
  }

  return reactive({
    reviewMode,
    locked,
    filterHydration,
    missing,
    canStart,
    retryPlatformFilters,
    start,
    retryLinkedInAnswers,
  })
}
