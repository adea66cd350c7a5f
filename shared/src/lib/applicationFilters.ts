import type { LocationQueryValue } from 'vue-router'
import type { ApplicationRecord } from '@shared/api'
import { PLATFORM_LABEL, type PlatformKey } from '@shared/constants/platforms'
import { t } from '@shared/i18n'
import { labelled } from '@shared/utils/labelled'

/** The statuses that the history can be limited to. "already_applied" is none of them. */
export const VALID_APPLICATION_STATUSES = ['applied', 'skipped', 'error'] as const
export type ApplicationStatusFilter = (typeof VALID_APPLICATION_STATUSES)[number]

export const VALID_APPLICATION_PLATFORMS: readonly PlatformKey[] = ['hh', 'linkedin', 'avito']

/** Undefined selects everything. */
export const APPLICATION_FILTERS = [
  labelled(undefined, () => t('Все')),
  labelled('applied', () => t('Отклики')),
  labelled('skipped', () => t('Пропущено')),
  labelled('error', () => t('Ошибки')),
]

/** Undefined selects everything. */
export const PLATFORM_FILTERS = [
  labelled(undefined, () => t('Все площадки')),
  ...VALID_APPLICATION_PLATFORMS.map((platform) => labelled(platform, () => PLATFORM_LABEL[platform])),
]

/** What an address holds for one key. */
export type QueryValue = LocationQueryValue | LocationQueryValue[] | undefined

const oneOf =
  <T extends string>(values: readonly T[]) =>
  (value: QueryValue): T | undefined =>
    values.find((known) => known === value)

export const normalizeStatusFilter = oneOf(VALID_APPLICATION_STATUSES)
export const normalizePlatformFilter = oneOf(VALID_APPLICATION_PLATFORMS)

/** What became of an attempt to apply. A status that this version doesn't know is shown as it came. */
export function statusBadge(status: ApplicationRecord['status']): {
  label: string
  tone: 'good' | 'none' | 'bad'
} {
  if (status === 'applied') return { label: t('Отклик'), tone: 'good' }
  if (status === 'skipped') return { label: t('Обработано'), tone: 'none' }
  if (status === 'already_applied') return { label: t('Уже откликались'), tone: 'none' }
  if (status === 'error') return { label: t('Ошибка'), tone: 'bad' }
  return { label: status ?? '', tone: 'none' }
}
