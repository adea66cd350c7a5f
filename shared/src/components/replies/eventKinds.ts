/*
 * Maps each kind of event to its filter caption, its label and its tone; the texts are functions,
 * so `t` runs on each call and not once at import.
 */
import { t } from '@shared/i18n'

/** What can happen on a day, in the order of the filter's buttons. */
export const EVENT_KINDS = {
  reply: { filter: () => t('AI'), label: () => t('AI ответил'), tone: 'neutral' },
  invited: { filter: () => t('Приглашения'), label: () => t('Приглашение'), tone: 'accent' },
  interview: { filter: () => t('Собеседования'), label: () => t('Собеседование'), tone: 'accent' },
  offer: { filter: () => t('Офферы'), label: () => t('Оффер'), tone: 'good' },
  declined: { filter: () => t('Отказы'), label: () => t('Отказ'), tone: 'neutral' },
} as const

export type EventKind = keyof typeof EVENT_KINDS

/**
 * Looks only at own keys, so "all" and inherited names such as "toString" are refused.
 */
export const isEventKind = (kind: string): kind is EventKind => Object.hasOwn(EVENT_KINDS, kind)
