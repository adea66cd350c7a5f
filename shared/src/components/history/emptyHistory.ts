/*
 * Picks the icon, texts and optional button for a history list that has nothing to show. A search
 * text decides alone; without one, the status filter does. The button's label and `next` are set
 * together or not at all, so a result without `next` has no button either.
 */
import type { IconName } from '@shared/constants/icons'
import { t } from '@shared/i18n'
import type { ApplicationStatusFilter } from '@shared/lib/applicationFilters'

interface EmptyHistory {
  icon: IconName
  title: string
  description?: string
  /** The button's label. `next` says what a click on it does. */
  ctaLabel?: string
  next?: 'clear-search' | 'apply'
}

/** Returns what the page shows when no application fits the filters. */
export function emptyHistory(status: ApplicationStatusFilter | undefined, search: string): EmptyHistory {
  // Must come before the status: with the "error" filter and a search that matches nothing, "no
  // errors" could be false.
  if (search)
    return {
      icon: 'search',
      title: t('Ничего не найдено'),
      description: t('Попробуй другое название компании, вакансии или её номер. Проверь выбранные фильтры.'),
      ctaLabel: t('Сбросить поиск'),
      next: 'clear-search',
    }
  // Without `as const`, `next` would widen to `string` and the spreads below would no longer fit
  // `EmptyHistory`.
  const apply = { ctaLabel: t('Запустить отклики'), next: 'apply' } as const
  switch (status) {
    case 'error':
      return { icon: 'checkCircle', title: t('Ошибок нет'), description: t('Все отклики прошли успешно.') }
    case 'skipped':
      return { icon: 'archive', title: t('Пропущенных вакансий нет') }
    case 'applied':
      return {
        icon: 'mail',
        title: t('Откликов пока нет'),
        description: t('Запусти автоотклик — здесь появится каждая отправленная вакансия.'),
        ...apply,
      }
    default:
      return {
        icon: 'play',
        title: t('Здесь будет история откликов'),
        description: t('Запусти отклики — каждая отправка появится в этом списке.'),
        ...apply,
      }
  }
}
