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

/**
 * The AI model that writes the cover letters. The user's choice is saved at once. If the saved model no longer exists,
 * another one is chosen and saved.
 */
export function useApplyModel(page: LaunchState, { state }: ApplySettingsController, isReady: () => boolean) {
  const latest = useLatest(() => page.generation)
  /** The model that is saved on the server. */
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
      // The server may use another model for now because the chosen one is failing. The new list says which.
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
    [modelsQuery.data, isReady, confirmed],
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
