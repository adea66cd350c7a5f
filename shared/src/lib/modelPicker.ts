import type { EffectiveModel, ModelCatalog } from '@shared/api'

/** What the choice of a model depends on. */
export interface ModelChoice {
  value: string
  /** A base model. */
  free?: boolean
  temporarilyUnavailable?: boolean
  /** A top-tier model. */
  maxTier?: boolean
}

/** The top-tier model that takes the place of a retired one, unless the catalogue names another. */
export const MAX_DEFAULT_MODEL = 'gpt-5.6-terra'

/** The catalogue's models in its order; none while it has not loaded. */
export const modelChoices = (catalog: ModelCatalog | null | undefined) =>
  (catalog?.models ?? []).map(
    ({ id, label, description, free, requires_ultra, temporarily_unavailable }) => ({
      value: id,
      label,
      description: description ?? '',
      free: free === true,
      temporarilyUnavailable: temporarily_unavailable === true,
      maxTier: requires_ultra === true,
    }),
  )

/**
 * The model that counts as chosen. A stored choice holds while the catalogue has it, even if the model is failing just
 * now. A retired one gives way to a top-tier model; without a stored choice it is the default, else a base model.
 * Null: the catalogue is empty, so there is nothing to choose.
 */
export function resolveModelSelection(
  modelValue: string | null | undefined,
  models: readonly ModelChoice[],
  opts: { maxDefault?: string | null; implicitDefault?: string | null } = {},
): string | null {
  const has = (id: string) => models.some(({ value }) => value === id)
  if (modelValue) {
    if (has(modelValue)) return modelValue
    const topTier = models.filter(({ maxTier }) => maxTier)
    const preferred = topTier.find(({ value }) => value === (opts.maxDefault ?? MAX_DEFAULT_MODEL))
    const replacement = preferred ?? topTier[0]
    if (replacement) return replacement.value
  } else if (opts.implicitDefault && has(opts.implicitDefault)) return opts.implicitDefault
  return (models.find(({ free }) => free) ?? models[0])?.value ?? null
}

/** The model that writes while the `shown` one is failing; null when `shown` writes itself. */
export function substituteModel(eff: EffectiveModel | null | undefined, shown: string | null): string | null {
  if (eff?.reason !== 'unavailable' || !eff.effective) return null
  const meant = eff.selected ?? eff.default
  return meant && meant === shown ? eff.effective : null
}
