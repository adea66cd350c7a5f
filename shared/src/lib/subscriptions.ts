import { t } from '@shared/i18n'
import type { Labelled } from '@shared/utils/labelled'

/** What a subscription is about. Filters that aren't set are left out. */
export interface SubscriptionFilters {
  q?: string
  /** One value as it is, several as a list. */
  work_format?: string | string[]
  experience_level?: string | string[]
  salary_min?: number
  salary_max?: number
  currency?: string[]
  upstream_source?: string[]
  country?: string[]
  city?: string[]
  role_category?: string[]
  employer?: string
  tech_stack?: string[]
}

type Options = readonly Labelled<string>[]

interface SubscriptionLabels {
  formats: Options
  levels: Options
  roles: Options
  sources: Options
}

const listOf = (value: string | string[] | undefined) =>
  [value ?? []].flat().filter((entry) => typeof entry === 'string' && entry.trim())

const named = (value: string | string[] | undefined, options: Options = []) =>
  listOf(value)
    .map((entry) => options.find((option) => option.value === entry)?.label ?? entry)
    .join(', ')

/** Names a subscription after its filters, in the present interface language. */
export function buildSubLabel(filters: SubscriptionFilters, labels: SubscriptionLabels): string {
  const { salary_min: from, salary_max: to } = filters
  return (
    [
      filters.q,
      named(filters.work_format, labels.formats),
      named(filters.experience_level, labels.levels),
      named(filters.role_category, labels.roles),
      named(filters.upstream_source, labels.sources),
      named(filters.country),
      named(filters.city),
      filters.employer?.trim(),
      from && t('от {p0}к', { p0: from / 1000 }),
      to && t('до {p0}к', { p0: to / 1000 }),
      filters.currency?.length && t('Валютная'),
      named(filters.tech_stack),
    ]
      .filter(Boolean)
      .join(' · ') || t('Все вакансии')
  )
}

/** A subscription without a filter would report every new vacancy. */
export function hasSubscribableFilters(filters: SubscriptionFilters): boolean {
  return Object.values(filters).some((value: unknown) => {
    if (Array.isArray(value)) return value.length > 0
    return typeof value === 'string' ? value.trim() !== '' : Boolean(value)
  })
}

/** Where news of a subscription will arrive. `telegramLinked` is undefined when that isn't known. */
export function subscriptionDeliveryNote({ telegramLinked }: { telegramLinked?: boolean | undefined }): {
  text: string
  warn: boolean
} {
  if (telegramLinked === undefined) {
    const text = t('Будем присылать новые вакансии по этому фильтру, как только они появятся.')
    return { text, warn: false }
  }
  return telegramLinked
    ? {
        text: t('Новые вакансии по этому фильтру пришлём в Telegram сразу, как появятся.'),
        warn: false,
      }
    : {
        text: t(
          'Уведомления о новых вакансиях приходят в Telegram. Привяжите Telegram, иначе подписка не сможет вам написать.',
        ),
        warn: true,
      }
}
