/*
 * Gathers the wording for saved searches in one object, with `t` supplying every text. Fixed
 * sentences are getters, and those that need a number or a name are functions that pass it as
 * `p0`. So `t` runs each time a text is read, not when the module loads.
 */
import { t } from '@shared/i18n'

/** The texts that the page of saved searches shares with their editor. */
export const RADAR_COPY = {
  // As a plain property this would keep whatever `t` returned at load time.
  get pageTitle() {
    return t('Запуски')
  },
  get pageDescription() {
    return t(
      'Запуск — это сохранённый поиск: стартуй его вручную в один клик или поставь на расписание, и он будет присылать подборку или откликаться за тебя.',
    )
  },
  get onboardingTitle() {
    return t('Как работают запуски')
  },
  get onboardingSearch() {
    return t(
      'Запуск — это сохранённый поиск. Жми «Запустить сейчас» в любой момент, а с расписанием он сам проверяет свежие вакансии раз в день.',
    )
  },
  // The 10 is part of this sentence, while `limitError` and `limitHint` receive the limit as an
  // argument.
  get onboardingFilters() {
    return t('У каждого запуска свои фильтры — веди до 10 параллельных поисков под разные цели.')
  },
  limitError: (max: number) => t('Максимум {p0} запусков на аккаунт', { p0: max }),
  get saveError() {
    return t('Не удалось сохранить запуск')
  },
  get deactivateLabel() {
    return t('Деактивировать запуск')
  },
  get activateLabel() {
    return t('Активировать запуск')
  },
  get emptyItems() {
    return t('Пока ничего не найдено. Как только запуск отработает, новые вакансии появятся здесь.')
  },
  get editTitle() {
    return t('Изменить запуск')
  },
  get newTitle() {
    return t('Новый запуск')
  },
  get filtersTitle() {
    return t('Фильтры запуска')
  },
  get createLabel() {
    return t('Создать запуск')
  },
  limitHint: (max: number) =>
    t('Достигнут лимит — {p0} запусков. Удали один, чтобы добавить новый.', { p0: max }),
  deleteTitle: (name: string) => t('Удалить запуск «{p0}»?', { p0: name }),
}
