import { computed, nextTick, reactive, readonly, ref, shallowRef, watch } from 'vue'
import { type LocationQuery, useRoute, useRouter } from 'vue-router'
import { api } from '@shared/api'
import type { ApplySettingTarget } from '@shared/components/applySettings/applySettingsSummary'
import { useIsDesktop } from '@shared/composables/useIsDesktop'
import { useKeptView } from '@shared/composables/useKeptView'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { applyStatus } from '@shared/lib/applyStatusStore'
import { leaveWithoutQuestion } from '@shared/lib/leaveQuestion'
import type { LaunchState } from './launchState'
import type { LaunchSettings } from './useLaunchSettings'

/** Other pages can link to one of these settings, for example with "/platform?setting=blacklist". */
export const QUERY_SETTING_TARGETS = [
  'robot_reply',
  'blacklist',
  'match_score',
  'search_mode',
  'questionnaires',
] as const satisfies ApplySettingTarget[]

/** Longer than usual, because the run ends if nobody answers within some minutes. */
const CAPTCHA_MS = 20_000

export interface SettingsPanel {
  focusTarget: (target: ApplySettingTarget) => Promise<unknown>
}

/** Opens and closes the settings. They are a tab of the page or, in a narrow window, a sheet over it. */
export function useSettingsView(page: LaunchState, settings: LaunchSettings, isLoading: () => boolean) {
  const route = useRoute()
  const router = useRouter()
  const toast = useToast()
  const isWide = useIsDesktop()
  const { tab } = useKeptView('launch-view', { tab: ref<'launch' | 'settings'>('launch') })
  const sheetOpen = ref(false)
  const isOpen = computed(() => (isWide.value ? tab.value === 'settings' : sheetOpen.value))

  /** The open settings panel. Null while the settings are closed or still loading. */
  const panel = shallowRef<SettingsPanel | null>(null)
  /** The setting to focus as soon as the panel is there. */
  const wanted = ref<ApplySettingTarget | null>(null)

  function open(): void {
    if (isWide.value) tab.value = 'settings'
    else sheetOpen.value = true
  }

  function openSetting(target: ApplySettingTarget): void {
    open()
    void api.trackEvent('apply_settings_culprit_opened', target)
    wanted.value = target
  }

  /**
   * Saves everything and returns true. If the cover letter is missing, it opens the settings at that field and returns
   * false.
   */
  async function save(): Promise<boolean> {
    const isSaved = await settings.record.save()
    if (!isSaved && settings.record.letterProblem()) {
      open()
      wanted.value = 'cover_letter'
    }
    return isSaved
  }

  /** Saves everything, and closes the sheet if that succeeded. */
  async function saveAndClose(): Promise<void> {
    if (!(await save())) return
    sheetOpen.value = false
    settings.record.showSaved()
  }

  function closeWithoutSaving(): void {
    settings.record.error = ''
    sheetOpen.value = false
  }

  watch(
    [panel, wanted],
    () => {
      if (!panel.value || !wanted.value) return
      void panel.value.focusTarget(wanted.value)
      wanted.value = null
    },
    { flush: 'post' },
  )
  const openedFrom = isWide.value ? 'desktop' : 'mobile_web'
  watch(isOpen, (opened) => {
    if (opened) void api.trackEvent('apply_settings_opened', openedFrom)
    else wanted.value = null
  })
  watch(
    () => page.taskActive,
    (active) => {
      if (!active) return
      if (isOpen.value && settings.record.dirty)
        toast.info(t('На сервере начался запуск — он на вкладке «Запуск».'))
      else tab.value = 'launch'
    },
  )

  // The captcha can only be answered on the run's card, which the settings hide.
  watch(
    () => page.taskActive && isOpen.value && applyStatus.value?.state === 'captcha',
    (waits) => {
      if (waits)
        toast.info(t('Запуск ждёт символы с картинки — введи их на вкладке «Запуск».'), {
          duration: CAPTCHA_MS,
        })
    },
  )

  /**
   * Removes a parameter from the address after it has been used. The user stays on the page, so don't ask about unsaved
   * changes.
   */
  function dropFromAddress(key: string): Promise<void> {
    const query: LocationQuery = { ...route.query }
    delete query[key]
    return leaveWithoutQuestion(() => router.replace({ query }))
  }

  watch(
    [() => route.query.setting, isLoading, () => settings.ready, () => settings.controller.replies.loading],
    async () => {
      const target = QUERY_SETTING_TARGETS.find((each) => each === route.query.setting)
      if (!target || isLoading()) return
      open()
      if (!settings.ready || (target === 'robot_reply' && settings.controller.replies.loading)) return
      await nextTick()
      if (route.query.setting !== target) return
      wanted.value = target
      await dropFromAddress('setting')
    },
    { immediate: true, flush: 'post' },
  )
  watch(
    () => route.query.sheet,
    (sheet) => {
      if (sheet !== 'resume' || isWide.value) return
      open()
      void dropFromAddress('sheet')
    },
    { immediate: true },
  )

  return reactive({
    isWide: readonly(isWide),
    tab,
    sheetOpen,
    isOpen,
    /** Whether the launch form is visible. In a wide window the settings replace it. */
    showsLaunch: computed(() => !isWide.value || tab.value === 'launch'),
    /** Call it with the settings panel when it is mounted, and with null when it is unmounted. */
    showPanel: (shown: SettingsPanel | null) => (panel.value = shown),
    open,
    openSetting,
    save,
    closeSheet: () => (settings.ready ? saveAndClose() : closeWithoutSaving()),
    saveAndClose,
    closeWithoutSaving,
  })
}

export type SettingsView = ReturnType<typeof useSettingsView>
