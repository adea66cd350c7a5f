/*
 * Turns the codes that a vacancy carries into text for the interface. The two option lists pair
 * role and source codes with labels, and `labelOf` looks a code up in whichever list it is given.
 * `vacancySubline` works on a whole vacancy instead, and drops the parts that come out empty
 * before joining the rest.
 */
import type { Vacancy } from '@shared/api'
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'
import { formatLevelLabel, formatWorkFormatLabel, timeAgo } from '@shared/lib/vacancyFormat'
import { type Labelled, labelled } from '@shared/utils/labelled'

/**
 * Labels without `t`, such as 'HR', read the same in every language.
 */
export const roleLabels: readonly Labelled<string>[] = [
  labelled('developer', () => t('Разработка')),
  labelled('designer', () => t('Дизайн')),
  labelled('manager', () => t('Менеджмент')),
  labelled('analyst', () => t('Аналитика')),
  labelled('qa', () => t('QA / тестирование')),
  labelled('devops', () => 'DevOps / SRE'),
  labelled('marketing', () => t('Маркетинг')),
  labelled('sales', () => t('Продажи')),
  labelled('support', () => t('Поддержка')),
  labelled('hr', () => 'HR'),
  labelled('finance', () => t('Финансы')),
  labelled('other', () => t('Прочее')),
]

/**
 * A code that has no entry here comes out of `labelOf` unchanged.
 */
export const sourceLabels: readonly Labelled<string>[] = [
  labelled('hh', () => HH_SITE),
  labelled('sberrabota', () => t('СберРабота')),
  labelled('vkteam', () => 'VK Team'),
  labelled('avito', () => t('Авито')),
  labelled('telegram', () => 'Telegram'),
  labelled('trudvsem', () => t('Работа России')),
]

/** A value without a label shows as it is. */
export const labelOf = (options: readonly Labelled<string>[], value: string): string =>
  options.find((option) => option.value === value)?.label ?? value

/** "Удалённо · Senior · Москва · 2 ч назад" */
export const vacancySubline = (vacancy: Vacancy): string =>
  [
    formatWorkFormatLabel(vacancy.work_format),
    formatLevelLabel(vacancy.experience_level),
    vacancy.location,
    timeAgo(vacancy.created_at),
  ]
    .filter(Boolean)
    .join(' · ')
