import { useModelCatalog } from '@shared/composables/useModelCatalog'
import { t } from '@shared/i18n'

/** Returns a function that returns the name of the AI model in use, given the id of the chosen one. */
export function useModelLabel(): (chosen: string | null) => string {
  const { catalog, provider, isUncertain } = useModelCatalog(() => 'resume_builder')

  return (chosen) => {
    if (isUncertain.value) return t('Модель не подтверждена — проверь подключение')
    if (provider.value) return t('Своя модель: {p0}', { p0: provider.value.model })
    const id = chosen ?? catalog.value?.default_model
    const label = catalog.value?.models?.find((model) => model.id === id)?.label ?? id
    return label ? t('Модель: {p0}', { p0: label }) : ''
  }
}
