import type { EffectiveModel, ModelCatalog } from '@shared/api'
import { t } from '@shared/i18n'

/** A model of the catalogue. */
interface ModelChoice {
  value: string
  /** A base model. */
  free?: boolean
  temporarilyUnavailable?: boolean
  /** A top-tier model. */
  maxTier?: boolean
}

/** A model as the user sees it. */
export interface ModelOption extends ModelChoice {
  label: string
  /** In Russian; empty when there is none. */
  description: string
}

/** Replaces a model that no longer exists, unless the catalogue names another replacement. */
export const MAX_DEFAULT_MODEL = 'gpt-5.6-terra'

/** The catalogue's models in its order; empty until it has loaded. */
export const modelChoices = (catalog: ModelCatalog | null | undefined): ModelOption[] =>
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
 * Returns the model to show as chosen: the stored one as long as the catalogue contains it, even if it doesn't work at
 * the moment. One that no longer exists is replaced by a top-tier model. If none is stored, it is the default or a base
 * model. Returns null for an empty catalogue.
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

/** Returns the model that is used while the `shown` one doesn't work; null if `shown` itself is used. */
export function substituteModel(eff: EffectiveModel | null | undefined, shown: string | null): string | null {
  if (eff?.reason !== 'unavailable' || !eff.effective) return null
  const meant = eff.selected ?? eff.default
  return meant && meant === shown ? eff.effective : null
}

/** The user's own AI provider, if it writes for this feature. No model of the catalogue is used then. */
export function ownProvider(catalog: ModelCatalog | null | undefined, feature: string) {
  const provider = catalog?.user_provider
  return provider?.features?.some((served) => served === '*' || served === feature) ? provider : null
}

interface ModelGroup {
  id: string
  title: () => string
  /** What the group's title already says at the beginning of a model's label. */
  family?: RegExp
}

/** Top-tier models belong to a family by the beginning of their id. */
const FAMILIES: ModelGroup[] = [
  { id: 'claude-', title: () => 'Claude', family: /^Claude\s+/ },
  { id: 'gpt-', title: () => 'GPT', family: /^GPT[-\s]+/ },
  { id: 'gemini-', title: () => 'Gemini', family: /^Gemini\s+/ },
]
const GROUPS: ModelGroup[] = [
  { id: 'base', title: () => t('Базовые') },
  { id: 'pro', title: () => 'Pro' },
  ...FAMILIES,
  { id: 'other', title: () => t('Другие') },
]

function groupOf({ value, free, maxTier }: ModelChoice): string {
  if (!maxTier) return free ? 'base' : 'pro'
  return FAMILIES.find(({ id }) => value.startsWith(id))?.id ?? 'other'
}

/** The models by kind, without empty groups. `name` is what is left of the label under the group's title. */
export const modelGroups = (models: readonly ModelOption[]) =>
  GROUPS.map(({ id, title, family }) => ({
    id,
    title: title(),
    models: models
      .filter((model) => groupOf(model) === id)
      .map((model) => ({ ...model, name: family ? model.label.replace(family, '') : model.label })),
  })).filter((group) => group.models.length > 0)
