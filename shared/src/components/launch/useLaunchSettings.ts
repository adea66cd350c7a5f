import { computed, reactive, readonly, ref } from 'vue'
import { api, type UserSettings } from '@shared/api'
import { buildApplySettingsSummary } from '@shared/components/applySettings/applySettingsSummary'
import { useApplySettingsController } from '@shared/components/applySettings/useApplySettingsController'
import { useLatest } from '@shared/composables/useLatest'
import { type AccountFilters, freshFilters, readFilters } from '@shared/lib/accountFilters'
import { requireHhAccount } from '@shared/lib/requireHhAccount'
import { settingsQuery } from '@shared/lib/serverQueries'
import { plainCopy } from '@shared/utils/plainCopy'
import type { LaunchState } from './launchState'
import { useAiFilter } from './useAiFilter'
import { useApplyModel } from './useApplyModel'
import { useSettingsSave } from './useSettingsSave'

/**
 * The settings of the active HH account that runs on the server use. Nothing can be saved or started before they have
 * loaded, because that would overwrite them with defaults.
 */
export function useLaunchSettings(page: LaunchState) {
  const latest = useLatest(() => page.generation)
  let reported = ''
  /**
   * Shows an error at the top of the page. An empty text removes it, but not an error that somebody else has put there.
   */
  function reportError(message: string): void {
    if (message || page.error === reported) page.error = reported = message
  }
  const controller = useApplySettingsController(reportError, () => page.generation)

  const hydration = ref<'loading' | 'ready' | 'error'>('loading')
  const isReady = () => hydration.value === 'ready'
  const filters = ref<AccountFilters>(freshFilters())
  const accountId = ref<number | null>(null)
  const identityIncomplete = ref(false)

  const model = useApplyModel(page, controller, isReady)
  const aiFilter = useAiFilter(page, reportError, isReady)
  const summary = computed(() =>
    buildApplySettingsSummary(filters.value, controller.blacklist.companies?.length ?? 0, aiFilter.enabled),
  )
  const record = useSettingsSave({
    page,
    controller,
    filters: () => filters.value,
    isReady,
    account: () => accountId.value,
    onSaved: () => void api.trackEvent('apply_settings_saved', summary.value.reach),
  })

  /** Call it when the whole page reloads. Until `show` is called, the settings count as unknown. */
  function beginLoad(): void {
    hydration.value = 'loading'
    void controller.replies.load()
  }

  /** Begins to read the blacklist of the account to which the settings belong, while the page still loads. */
  function readBlacklist(settings: UserSettings): Promise<unknown> {
    controller.state.account = settings.hh_session_id ?? null
    return controller.blacklist.settled()
  }

  /**
   * Shows the settings that have loaded; null means that loading failed. A cover letter that the user has typed but not
   * saved is kept.
   */
  function show(settings: UserSettings | null): void {
    const letter = record.typedLetter()
    if (settings) hydrate(settings)
    hydration.value = settings ? 'ready' : 'error'
    if (!settings || !letter) return
    record.markTouched()
    Object.assign(controller.state, { coverLetterMode: 'fixed', fixedCoverLetter: letter })
  }

  function hydrate(settings: UserSettings): void {
    // Copied, because forms change the filters in place and other pages use the same answer.
    filters.value = readFilters(plainCopy(settings.filters))
    accountId.value = settings.hh_session_id ?? null
    identityIncomplete.value = !settings.display_name?.trim() || !settings.gender
    controller.hydrateSettings(settings)
    model.hydrate(settings)
    aiFilter.hydrate(settings)
    record.error = ''
    record.forgetEdits()
  }

  /** Reads the settings again. Returns null if the page is reloading. Rejects when the server can't be asked. */
  async function readAgain(): Promise<UserSettings | null> {
    const { generation } = page
    // Also for a user who has left the page meanwhile.
    await requireHhAccount(accountId.value ?? undefined)
    return generation === page.generation ? settingsQuery.data.value : null
  }

  /**
   * Shows what has been changed elsewhere since the settings were loaded. After edits only what saves itself is updated,
   * because a run then saves all the rest as the user sees it.
   */
  function takeChanges(settings: UserSettings): void {
    const { state } = controller
    const { selectedResume, applyModel, coverLetterMode, fixedCoverLetter } = state
    const before = model.confirmed
    if (record.runDirty) {
      model.hydrate(settings)
      aiFilter.hydrate(settings)
    } else {
      hydrate(settings)
      // It may have been chosen for the next run only.
      record.takeResume(selectedResume)
      // The server doesn't know a letter that isn't used now.
      const isUsed = coverLetterMode === 'fixed' || state.coverLetterMode === 'fixed'
      if (!isUsed) state.fixedCoverLetter = fixedCoverLetter
    }
    // The model on screen is the default if none is saved.
    state.applyModel = model.confirmed === before ? applyModel : model.confirmed
  }

  async function retry(): Promise<void> {
    if (hydration.value === 'loading') return
    const isCurrent = latest.capture()
    hydration.value = 'loading'
    try {
      const settings = await settingsQuery.refresh()
      if (isCurrent()) show(settings)
    } catch {
      if (isCurrent()) show(null)
    }
  }

  return reactive({
    hydration: readonly(hydration),
    ready: computed(isReady),
    controller,
    filters,
    /** The id of the HH account to which these settings belong; null if unknown. */
    accountId: readonly(accountId),
    /** The user has not entered their name or gender, which the AI needs for cover letters. */
    identityIncomplete: readonly(identityIncomplete),
    summary,
    model,
    aiFilter,
    record,
    beginLoad,
    readBlacklist,
    show,
    readAgain,
    takeChanges,
    retry,
  })
}

export type LaunchSettings = ReturnType<typeof useLaunchSettings>
