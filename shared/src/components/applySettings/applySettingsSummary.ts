/*
 * Turns saved filters into a list of weighted chips, one per active restriction, and sums the
 * weights into a score that the thresholds translate into a reach. The search mode comes first,
 * and the other restrictions follow in a fixed order that also settles which one is named as
 * narrowing most. The same target keys tie a chip to its section of the settings and let a key
 * from the server find its control. Everything here is computed from the arguments, with no state
 * kept between calls.
 */
import type { SavedFilters } from '@shared/api'
import { DEFAULT_SEARCH_MODE, searchModes } from '@shared/constants/searchModes'
import { t } from '@shared/i18n'
import { experienceFilterLabel } from '@shared/lib/experienceFilter'
import { RUSSIA_AREA_CODE } from '@shared/lib/launchFiltersDivergence'
import { commaItems, csvToSet } from '@shared/utils/commaList'

/** How much the settings narrow a search. It ranks them, and predicts no number of vacancies. */
export const APPLY_REACH_SCORING = {
  weight: { moderate: 1, strong: 3 },
  /** From these scores on. */
  threshold: { medium: 2, narrow: 5 },
} as const

/** Every control that a text elsewhere can lead to, with the section of the settings that holds it. */
export const APPLY_SETTING_SECTION = {
  questionnaires: 'account',
  search_mode: 'reach',
  salary: 'reach',
  area: 'reach',
  experience: 'reach',
  work_format: 'reach',
  work_schedule: 'reach',
  employment_contract: 'reach',
  not_from_agency: 'reach',
  exclude_in_description: 'quality',
  industries: 'reach',
  description: 'quality',
  exclude: 'quality',
  match_score: 'quality',
  ai_relevance: 'quality',
  no_repeat_employer: 'quality',
  blacklist: 'quality',
  cover_letter: 'cover_letter',
  robot_reply: 'robot_reply',
} as const

/**
 * Derived from the section map, so a new control is added there and the type follows.
 * `CULPRIT_TARGETS` and the chips can then refer to it.
 */
export type ApplySettingTarget = keyof typeof APPLY_SETTING_SECTION
export type ApplyReach = 'wide' | 'medium' | 'narrow'

/** One active restriction. */
export interface ApplySettingChip {
  key: ApplySettingTarget
  label: string
  /** 0: it doesn't narrow; 1: moderately; 3: strongly. */
  weight: 0 | 1 | 3
}

export interface ApplySettingsSummary {
  /** In the order of the settings; the search mode is always the first. */
  chips: ApplySettingChip[]
  /**
   * The sum of the chips' weights, compared with `APPLY_REACH_SCORING.threshold`.
   */
  score: number
  reach: ApplyReach
  reachLabel: string
  /** How many restrictions the section "quality" holds. */
  qualityActiveCount: number
  /** What narrows most. */
  primaryTarget: ApplySettingTarget
}

/** The fields of the record, and the server's names for what empties a search. */
export const CULPRIT_TARGETS: Readonly<Record<string, ApplySettingTarget>> = {
  search_mode: 'search_mode',
  strict_fallback: 'search_mode',
  salary: 'salary',
  salary_min: 'salary',
  salary_max: 'salary',
  only_with_salary: 'salary',
  area: 'area',
  area_codes: 'area',
  experience: 'experience',
  remote_only: 'work_format',
  work_format: 'work_format',
  schedule_types: 'work_schedule',
  work_schedule_by_days: 'work_schedule',
  work_schedule: 'work_schedule',
  accept_temporary: 'employment_contract',
  employment_contract: 'employment_contract',
  not_from_agency: 'not_from_agency',
  exclude_in_description: 'exclude_in_description',
  industries: 'industries',
  description: 'description',
  description_keywords: 'description',
  exclude: 'exclude',
  exclude_keywords: 'exclude',
  min_match_score: 'match_score',
  match_score: 'match_score',
  ai_relevance: 'ai_relevance',
  ignore_ai_cover_letter_filter: 'ai_relevance',
  no_repeat_employer: 'no_repeat_employer',
  blacklist: 'blacklist',
  cover_letter: 'cover_letter',
  robot_reply: 'robot_reply',
  questionnaires: 'questionnaires',
}

/** The control behind a key. One that a newer server names leads to the search mode. */
export function resolveApplySettingTarget(key: string | null | undefined): ApplySettingTarget {
  // `Object.hasOwn` keeps inherited names such as "constructor" from returning a function instead
  // of a target. Null, undefined and the empty string also end at the search mode.
  return (key && Object.hasOwn(CULPRIT_TARGETS, key) && CULPRIT_TARGETS[key]) || 'search_mode'
}

/**
 * Text of nothing but spaces counts as empty, and so does a value that isn't a string.
 */
export const hasText = (value: unknown): boolean => typeof value === 'string' && value.trim() !== ''
/**
 * For choices that may come as a list or as comma-separated text: `['REMOTE']` and
 * `'REMOTE,HYBRID'` both count as chosen, `[]` doesn't.
 */
const hasCodes = (choice: unknown) => commaItems(choice).length > 0

export function salaryLabel(filters: SavedFilters): string {
  // Unset parts stay falsy and are filtered out before joining, so a bound of 0 is treated as no
  // bound. A minimum of 90 alone gives "Зарплата от 90 ₽"; with a maximum of 200 it becomes
  // "Зарплата от 90 ₽ · до 200 ₽".
  const parts = [
    filters.salary_min && t('от {p0} ₽', { p0: filters.salary_min }),
    filters.salary_max && t('до {p0} ₽', { p0: filters.salary_max }),
    filters.only_with_salary && t('только с указанной зарплатой'),
  ]
  return t('Зарплата {p0}', { p0: parts.filter(Boolean).join(' · ') })
}

export function workFormatLabel(filters: SavedFilters): string {
  const formats = csvToSet(filters.work_format)
  // Chosen formats take precedence over `remote_only`, which is read only when there are none. So
  // REMOTE with HYBRID gets the general label even if `remote_only` is set.
  const remoteOnly = formats.size ? formats.size === 1 && formats.has('REMOTE') : filters.remote_only
  return remoteOnly ? t('Только удалённая работа') : t('Формат работы')
}

function searchModeChip(filters: SavedFilters): ApplySettingChip {
  const mode = filters.search_mode || DEFAULT_SEARCH_MODE
  const strict = mode === 'strict'
  // The strict mode narrows only without its fallback. `strict_fallback` has no effect on the
  // other modes, which weigh 0.
  if (strict && !filters.strict_fallback) {
    const { strong } = APPLY_REACH_SCORING.weight
    return { key: 'search_mode', label: t('Режим: Точный, без расширения'), weight: strong }
  }
  // A mode that the list doesn't know is shown under its raw name, as in "Режим: newer".
  const p0 = searchModes.find(({ value }) => value === mode)?.label ?? mode
  return {
    key: 'search_mode',
    label: t('Режим: {p0}{p1}', { p0, p1: strict ? t(' + добор') : '' }),
    weight: 0,
  }
}

/**
 * The order of the `add` calls is the order of the chips, and it also breaks ties for
 * `primaryTarget`. Moving a call can change where the user is led.
 */
function restrictions(filters: SavedFilters, blacklistCount: number, aiFilterEnabled: boolean) {
  const { moderate, strong } = APPLY_REACH_SCORING.weight
  const { accept_temporary: civilContract, min_match_score: score } = filters
  const chips: (ApplySettingChip | false)[] = []
  // The label is a function, so it is built only for an active restriction. An inactive one leaves
  // `false`, which the last line removes.
  const add = (
    active: unknown,
    key: ApplySettingTarget,
    weight: ApplySettingChip['weight'],
    label: () => string,
  ) => chips.push(Boolean(active) && { key, label: label(), weight })

  // Minimum, maximum and "only with salary" share one chip, so together they still weigh 1.
  add(filters.salary_min || filters.salary_max || filters.only_with_salary, 'salary', moderate, () =>
    salaryLabel(filters),
  )
  // The code for all of Russia, alone, restricts nothing, even with spaces around it. "113,40" is
  // a different text and does count.
  add(hasText(filters.area_codes) && filters.area_codes?.trim() !== RUSSIA_AREA_CODE, 'area', moderate, () =>
    t('Локация ограничена'),
  )
  add(hasCodes(filters.experience), 'experience', moderate, () =>
    experienceFilterLabel(commaItems(filters.experience).join()),
  )
  add(filters.remote_only || hasCodes(filters.work_format), 'work_format', moderate, () =>
    workFormatLabel(filters),
  )
  add(
    hasCodes(filters.work_schedule_by_days) || hasText(filters.schedule_types),
    'work_schedule',
    moderate,
    () => t('График работы'),
  )
  // Both answers restrict: `false` asks for an employment contract, `true` for a civil one. Only a
  // value that isn't a boolean means no preference, so a truthiness test would lose the `false`
  // case.
  add(typeof civilContract === 'boolean', 'employment_contract', moderate, () =>
    civilContract ? t('Готовы оформить по ГПХ') : t('Только трудовой договор'),
  )
  add(filters.not_from_agency, 'not_from_agency', moderate, () => t('Без кадровых агентств'))
  // The flag only extends the exclusions, so on its own, without `exclude_keywords`, it adds no
  // chip.
  add(filters.exclude_in_description && filters.exclude_keywords, 'exclude_in_description', moderate, () =>
    t('Исключения и по описанию'),
  )
  add(hasCodes(filters.industries), 'industries', moderate, () => t('Отрасль компании'))
  add(hasText(filters.description_keywords), 'description', strong, () => t('Слова в описании'))
  add(hasText(filters.exclude_keywords), 'exclude', strong, () => t('Исключения в названии'))
  // A threshold of 0 is still a chosen threshold and weighs 3, hence the check of the type rather
  // than of the value.
  add(typeof score === 'number', 'match_score', strong, () => t('Совпадение от {p0}%', { p0: score ?? 0 }))
  add(aiFilterEnabled, 'ai_relevance', strong, () => t('AI-фильтр релевантности'))
  add(filters.no_repeat_employer, 'no_repeat_employer', moderate, () => t('Один отклик компании за запуск'))
  add(blacklistCount > 0, 'blacklist', moderate, () => t('Чёрный список: {p0}', { p0: blacklistCount }))
  return chips.filter((chip) => chip !== false)
}

export function buildApplySettingsSummary(
  filters: SavedFilters,
  blacklistCount = 0,
  aiFilterEnabled = false,
): ApplySettingsSummary {
  // The mode's chip is there even when it weighs 0, which is why a list without restrictions still
  // has one entry.
  const chips = [searchModeChip(filters), ...restrictions(filters, blacklistCount, aiFilterEnabled)]
  const score = chips.reduce((sum, { weight }) => sum + weight, 0)
  const { medium, narrow } = APPLY_REACH_SCORING.threshold
  // The higher threshold has to be tested first, since a score that reaches it also reaches the
  // lower one. 0 and 1 are wide, 2 to 4 medium, 5 and more narrow.
  const reach = score >= narrow ? 'narrow' : score >= medium ? 'medium' : 'wide'
  // `filter` makes a new array, so sorting it leaves `chips` in the order of the settings. The
  // sort is stable: among equal weights the earlier chip wins. With the mode at 0 and description
  // and exclusions at 3 each, the description comes first. If nothing weighs more than 0,
  // `heaviest` is undefined and the search mode stands in.
  const [heaviest] = chips.filter(({ weight }) => weight > 0).sort((a, b) => b.weight - a.weight)
  return {
    chips,
    score,
    reach,
    reachLabel: { wide: t('Широкий'), medium: t('Средний', undefined, 'reach'), narrow: t('Узкий') }[reach],
    qualityActiveCount: chips.filter(({ key }) => APPLY_SETTING_SECTION[key] === 'quality').length,
    primaryTarget: heaviest?.key ?? 'search_mode',
  }
}

/** What the launch page lists as active: the ordinary search mode goes without saying. */
export function launchActiveFilterChips(
  summary: ApplySettingsSummary,
  filters: SavedFilters,
): Pick<ApplySettingChip, 'key' | 'label'>[] {
  // Looks at the mode alone, so the default mode stays hidden with its fallback switched on too.
  const modeShown = filters.search_mode && filters.search_mode !== DEFAULT_SEARCH_MODE
  return summary.chips
    .filter(({ key }) => key !== 'search_mode' || modeShown)
    .map(({ key, label }) => ({ key, label }))
}
