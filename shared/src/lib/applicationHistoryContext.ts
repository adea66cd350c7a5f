import type { LocationQuery, RouteLocationRaw } from 'vue-router'
import type { HistorySlice } from '@shared/api'
import { t } from '@shared/i18n'
import type { QueryValue } from './applicationFilters'

/** The link from a counter to the applications that it has counted. `context` comes with the counter. */
export function applicationHistoryLink(
  context: HistorySlice | null | undefined,
  period?: HistorySlice['period'],
  status = 'applied',
): RouteLocationRaw {
  return { path: '/applications', query: { status, ...context, ...(period && { period }) } }
}

/** The keys of a history slice in an address. */
export const SLICE_KEYS = ['period', 'as_of', 'session_id', 'owner_id'] as const

const readers: { [Key in keyof HistorySlice]-?: (value: QueryValue) => HistorySlice[Key] } = {
  period: (value) => (value === '24h' || value === '7d' ? value : undefined),
  as_of: (value) =>
    typeof value === 'string' && /(Z|[+-]\d\d:\d\d)$/.test(value) && !Number.isNaN(Date.parse(value))
      ? value
      : undefined,
  session_id: (value) => wholeNumber(value, 0),
  owner_id: (value) => wholeNumber(value, 1),
}

function wholeNumber(value: QueryValue, least: number): number | undefined {
  if (typeof value !== 'string' || !/^\d+$/.test(value)) return undefined
  const number = Number(value)
  return Number.isSafeInteger(number) && number >= least ? number : undefined
}

/**
 * Reads the history slice from an address. `invalid` says that a key has a value that can't be right: the history must
 * then not be shown, because it would hold something else than the counter has counted.
 */
export function readApplicationHistoryContext(query: LocationQuery): {
  context: HistorySlice
  invalid: boolean
} {
  // The router reads a key without "=" as null.
  const given = SLICE_KEYS.filter((key) => query[key] !== undefined && query[key] !== null)
  const read = given.map((key) => [key, readers[key](query[key])] as const)
  const valid = read.filter(([, value]) => value !== undefined)
  return { context: Object.fromEntries(valid), invalid: valid.length < read.length }
}

export const invalidSliceText = () => t('Не удалось распознать срез. Сбрось его, чтобы открыть историю.')

const sameMoment = (a: string, b: string | undefined) => Date.parse(a) === Date.parse(b ?? '')

/**
 * Compares the slice that was asked for with the one that the server has applied. Returns why the answer must not be
 * shown, or an empty text.
 */
export function sliceMismatch(asked: HistorySlice, applied: HistorySlice | null | undefined): string {
  if (!applied) return t('Не удалось подтвердить срез истории. Обнови страницу или сбрось срез.')
  const holds =
    (asked.period ?? applied.period) === applied.period &&
    (asked.as_of === undefined || sameMoment(asked.as_of, applied.as_of)) &&
    (asked.session_id ?? applied.session_id) === applied.session_id &&
    (asked.owner_id ?? applied.owner_id) === applied.owner_id
  return holds ? '' : t('Срез истории изменился. Сбрось его, чтобы открыть текущую историю.')
}
