import { reactive, readonly, ref, watch } from 'vue'
import type { UserSettings } from '@shared/api'
import type { ApplySettingsController } from '@shared/components/applySettings/useApplySettingsController'
import { useLatest } from '@shared/composables/useLatest'
import { t } from '@shared/i18n'
import { failureText } from '@shared/lib/failureText'
import { modelChoices, resolveModelSelection } from '@shared/lib/modelPicker'
import { saveSettings } from '@shared/lib/saveSettings'
import { modelsQuery } from '@shared/lib/serverQueries'
import type { LaunchState } from './launchState'

/** The AI model of the cover letters. A choice is saved at once, and replaced when the model no longer exists. */
export function useApplyModel(page: LaunchState, { state }: ApplySettingsController, isReady: () => boolean) {
  const latest = useLatest(() => page.generation)
  /** The model that the server is known to hold. */
  const confirmed = ref<string | null>(null)
  const saving = ref(false)
  const error = ref('')

  function hydrate(settings: UserSettings): void {
    confirmed.value = settings.apply_model || settings.llm_model || null
    error.value = ''
  }

  async function choose(model: string): Promise<void> {
    if (!isReady() || saving.value) return
    const isCurrent = latest.capture()
    const before = state.applyModel
    error.value = ''
    state.applyModel = model
    if (model === confirmed.value) return
    saving.value = true
    try {
      await saveSettings({ apply_model: model })
      state.applyModel = confirmed.value = model
      // Says which model writes meanwhile, if the chosen one is failing.
      void modelsQuery.refresh().catch(() => {})
    } catch (failure) {
      if (!isCurrent()) return
      state.applyModel = before
      error.value = failureText(failure, t('Не удалось сохранить модель — проверьте связь'))
    } finally {
      saving.value = false
    }
  }

  watch(
    [modelsQuery.data, isReady],
    ([catalog]) => {
      if (!isReady() || saving.value || !catalog?.models?.length) return
      const fallback = catalog.default_model ?? null
      const model = resolveModelSelection(confirmed.value, modelChoices(catalog), {
        implicitDefault: fallback,
        maxDefault: fallback,
      })
      if (!model || model === confirmed.value) return
      if (confirmed.value) void choose(model)
      else state.applyModel = model
    },
    { immediate: true },
  )

  return reactive({
    confirmed: readonly(confirmed),
    saving: readonly(saving),
    error: readonly(error),
    hydrate,
    choose,
  })
}
