import { t } from '@shared/i18n'
import type { Words } from '@shared/utils/wordsOf'

/** Why the sidecar couldn't read or write the LinkedIn profile. Each page adds codes of its own. */
export const LINKEDIN_TOOL_ERRORS = {
  auth_required: () => t('Сессия LinkedIn истекла — войди заново на Главной.'),
  run_active: () => t('Идёт запуск откликов — дождись завершения и попробуй снова.'),
  network: () => t('Не удалось связаться с LinkedIn. Проверь подключение и попробуй ещё раз.'),
  not_ready: () => t('Движок ещё запускается — попробуй через пару секунд.'),
} satisfies Words
