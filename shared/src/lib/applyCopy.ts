import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'

/**
 * Asks the user for the answer to a captcha. The service also asks in Telegram, if the user has linked it; `undefined` means
 * that the page doesn't know.
 */
export function captchaStatusText(telegramLinked?: boolean): string {
  const sentences = telegramLinked
    ? [t('просит ввести символы с картинки. Это можно сделать ниже или в Telegram-боте.')]
    : [
        t('просит подтвердить, что вы не робот: введите символы с картинки.'),
        t('Без ответа через несколько минут запуск остановится.'),
      ]
  return [HH_SITE, ...sentences].join(' ')
}
