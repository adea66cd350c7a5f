/*
 * Shows the new switch position before the server answers and rolls it back on failure, with
 * `saving` as the lock between changes and the page generation telling whether a late failure
 * still matters.
 */
import { reactive, readonly, ref } from 'vue'
import type { UserSettings } from '@shared/api'
import { useLatest } from '@shared/composables/useLatest'
import { t } from '@shared/i18n'
import { aiFilterEnabledFromIgnoreFlag, ignoreFlagFromAiFilterEnabled } from '@shared/lib/aiFilterSetting'
import { failureText } from '@shared/lib/failureText'
import { saveSettings } from '@shared/lib/saveSettings'
import type { LaunchState } from './launchState'

/** The switch for the AI filter. Each change is saved at once, and taken back if the server refuses it. */
export function useAiFilter(
  page: LaunchState,
  reportError: (message: string) => void,
  isReady: () => boolean,
) {
  const latest = useLatest(() => page.generation)
  const enabled = ref(false)
  const saving = ref(false)

  function hydrate({ ignore_ai_cover_letter_filter: ignored }: UserSettings): void {
    enabled.value = aiFilterEnabledFromIgnoreFlag(ignored)
  }

  async function toggle(on: boolean): Promise<void> {
    if (!isReady() || saving.value) return
    const isCurrent = latest.capture()
    reportError('')
    saving.value = true
    enabled.value = on
    try {
      await saveSettings({ ignore_ai_cover_letter_filter: ignoreFlagFromAiFilterEnabled(on) })
      // `hydrate` may have run while the request was pending and put an older value back, so the
      // accepted one is set again.
      enabled.value = on
    } catch (failure) {
      // After a reload the switch shows what `hydrate` has set, so a late failure must neither
      // flip it nor show an error. `finally` still releases `saving`.
      if (!isCurrent()) return
      enabled.value = !on
      reportError(failureText(failure, t('Не удалось сохранить настройку — попробуй ещё раз')))
    } finally {
      saving.value = false
    }
  }

  return reactive({ enabled: readonly(enabled), saving: readonly(saving), hydrate, toggle })
}
