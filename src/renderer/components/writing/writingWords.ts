import type { PublicationAttempt } from '@/lib/SidecarClient'
import { t } from '@shared/i18n'
import { labelled } from '@shared/utils/labelled'
import type { Words } from '@shared/utils/wordsOf'

export const FORMATS = [labelled('article', () => t('Статья')), labelled('post', () => t('Пост'))]

export const LANGUAGES = [
  labelled('ru', () => t('Русский', undefined, 'writing')),
  { value: 'en', label: 'English', lang: 'en' },
] as const

export const TONES = [
  labelled('professional', () => t('Деловой')),
  labelled('personal', () => t('Личный опыт')),
  labelled('analytical', () => t('Разбор')),
]

/** The reasons for which a version of a document was saved. */
export const VERSION_REASONS: Words = {
  created: () => t('Создание'),
  manual: () => t('Сохранённая версия'),
  before_ai: () => t('До применения AI'),
  before_restore: () => t('До восстановления'),
  restored: () => t('Восстановление'),
}

export const preparingText = () => t('Проверяем подключённый личный профиль и готовим текст…')

/** Until the user has confirmed the text, nothing is sent, and no message may sound like it. */
export const underWayText = (phase: PublicationAttempt['phase'] | undefined) =>
  phase === 'preparing'
    ? preparingText()
    : t('Попытка ещё выполняется. Не закрывайте приложение; повторная отправка отключена.')

/** The steps in which a text is written. */
export const STEPS = [
  labelled('brief', () => t('1. Основа')),
  labelled('outline', () => t('2. План')),
  labelled('text', () => t('3. Текст')),
]
export type WritingStep = 'brief' | 'outline' | 'text'

export const SAVE_STATES = {
  saved: { tone: 'good', text: () => t('Сохранено') },
  pending: { tone: 'none', text: () => t('Ожидаем сохранения…') },
  saving: { tone: 'busy', text: () => t('Сохраняем…') },
  unsaved: { tone: 'bad', text: () => t('Не сохранено — повторить') },
} as const
