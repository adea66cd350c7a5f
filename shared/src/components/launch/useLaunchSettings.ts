import { computed, reactive, readonly, ref } from 'vue'
import { api, type UserSettings } from '@shared/api'
import { buildApplySettingsSummary } from '@shared/components/applySettings/applySettingsSummary'
import { useApplySettingsController } from '@shared/components/applySettings/useApplySettingsController'
import { useLatest } from '@shared/composables/useLatest'
import { type AccountFilters, freshFilters, readFilters } from '@shared/lib/accountFilters'
import { settingsQuery } from '@shared/lib/serverQueries'
import { plainCopy } from '@shared/utils/plainCopy'
import type { LaunchState } from './launchState'
import { useAiFilter } from './useAiFilter'
import { useApplyModel } from './useApplyModel'
import { useSettingsSave } from './useSettingsSave'

/**
 * The saved settings of the active HH account, which a run on the server uses. Until they are read, nothing can be saved
 * or started: the page would overwrite them with defaults.
 */
export function useLaunchSettings(page: LaunchState) {
  const latest = useLatest(() => page.generation)
  let reported = ''
  /** An empty text takes away only what was reported here: a page that couldn't be loaded goes on saying so. */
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

  /** A full load of the page begins: what is shown may belong to another account. */
  function beginLoad(): void {
    hydration.value = 'loading'
    void controller.replies.load()
  }

  /** Shows the saved settings; null when they couldn't be read. A letter that the user has typed stays, unsaved. */
  function show(settings: UserSettings | null): void {
    const letter = record.typedLetter()
    if (settings) hydrate(settings)
    hydration.value = settings ? 'ready' : 'error'
    if (!settings || !letter) return
    record.markTouched()
    Object.assign(controller.state, { coverLetterMode: 'fixed', fixedCoverLetter: letter })
  }

  function hydrate(settings: UserSettings): void {
    // The answer is shared by the whole window, and forms edit the filters in place.
    filters.value = readFilters(plainCopy(settings.filters))
    accountId.value = settings.hh_session_id ?? null
    identityIncomplete.value = !settings.display_name?.trim() || !settings.gender
    controller.hydrateSettings(settings)
    model.hydrate(settings)
    aiFilter.hydrate(settings)
    record.error = ''
    record.forgetEdits()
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
    /** The HH account whose settings these are; null when not known. */
    accountId: readonly(accountId),
    /** Name or gender is missing, which letters need. */
    identityIncomplete: readonly(identityIncomplete),
    summary,
    model,
    aiFilter,
    record,
    beginLoad,
    show,
    retry,
  })
}

export type LaunchSettings = ReturnType<typeof useLaunchSettings>
