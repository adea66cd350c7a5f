import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'

/*
 * Texts about a run on the server. They depend on whether the user has linked Telegram, where the service reports too;
 * `undefined` means that the page doesn't know.
 */

/** Tells the user that the run goes on without the window. */
export function applyCloseHint(telegramLinked?: boolean): string {
  if (telegramLinked) return t('Можете закрыть приложение — бот продолжит работу и пришлёт результат в чат.')
  return (
    t('Можете закрыть страницу — отклики продолжатся, итог будет на Главной ') +
    (telegramLinked === false
      ? t('и во вкладке «Отклики». Привяжите Telegram, чтобы получать отчёты сообщением.')
      : t('и во вкладке «Отклики».'))
  )
}

/** Asks the user for the answer to a captcha. */
export function captchaStatusText(telegramLinked?: boolean): string {
  const sentences = telegramLinked
    ? [t('просит ввести символы с картинки. Это можно сделать ниже или в Telegram-боте.')]
    : [
        t('просит подтвердить, что вы не робот: введите символы с картинки.'),
        t('Без ответа через несколько минут запуск остановится.'),
      ]
  return [HH_SITE, ...sentences].join(' ')
}
