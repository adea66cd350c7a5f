import { t } from '@shared/i18n'

type SearchModeValue = 'strict' | 'normal' | 'wide'

interface SearchMode {
  readonly value: SearchModeValue
  readonly label: string
  /** One line under the field, for the chosen mode. */
  readonly inlineDescription: string
  readonly description: string
  /** The mode finds many unsuitable vacancies, so the field marks it. */
  readonly danger?: boolean
  /** Russian source text: pass it through `t` to show it. */
  readonly warning?: string
}

/** Used for a record without a search mode. */
export const DEFAULT_SEARCH_MODE: SearchModeValue = 'strict'

/** How strictly a vacancy's title must match the query, in the order in which the options show. */
export const searchModes: readonly SearchMode[] = [
  {
    value: 'strict',
    get label() {
      return t('Точный')
    },
    get inlineDescription() {
      return t(
        'Только вакансии, где название совпадает с ролью из запроса. Результатов меньше, точность выше.',
      )
    },
    get description() {
      return t(
        'Откликается, только если в названии вакансии есть вся роль из запроса: по «продуктовый аналитик» не улетит на «аналитика данных». Несколько ролей перечислите через запятую или OR. Вакансий меньше, зато они по специальности.',
      )
    },
  },
  {
    value: 'normal',
    get label() {
      return t('Обычный')
    },
    get inlineDescription() {
      return t('Добавляет смежные роли и похожие технологии. Баланс точности и количества вакансий.')
    },
    get description() {
      return t(
        'Показывает больше вакансий, включая смежные роли и похожие технологии (например: Fullstack, React и др.). Подходит для более широкого поиска и большего количества откликов.',
      )
    },
  },
  {
    value: 'wide',
    get label() {
      return t('Широкий')
    },
    get inlineDescription() {
      return t(
        'Не фильтрует по названию вакансии. Результатов больше, но чаще встречаются неподходящие роли.',
      )
    },
    get description() {
      return t(
        'Ищет по ключевым словам без фильтра по названию вакансии, сортирует по дате публикации. Показывает максимум результатов, включая совсем не подходящие роли.',
      )
    },
    danger: true,
    warning:
      'Может часто ошибаться: отклик с резюме на React легко улетит на вакансию Vue, Angular или даже QA. Включайте, только если в «Точном» и «Обычном» вакансий слишком мало.',
  },
]
