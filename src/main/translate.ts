import type { ShellWindow } from './shell/types'

/** The texts of the host's own dialogs. All others are translated by the page. */
const ENGLISH = {
  'Закрыть без сохранения?': 'Close without saving?',
  'Всё, что ещё не сохранено или не отправлено, пропадёт.':
    'Anything that isn’t saved or sent yet will be lost.',
  Остаться: 'Stay',
  'Закрыть без сохранения': 'Close without saving',
  'Окно Zelvora не отвечает': 'The Zelvora window is not responding',
  'Окно Zelvora несколько раз подряд завершилось с ошибкой':
    'The Zelvora window has crashed several times in a row',
  'Запущенные задачи продолжают работать в фоне — перезагрузка окна их не прерывает.':
    'Running tasks continue in the background. Reloading the window does not interrupt them.',
  Подождать: 'Wait',
  Закрыть: 'Close',
  'Перезагрузить окно': 'Reload the window',
  'Выберите файл резюме для внешних откликов': 'Choose a resume file for applications on other sites',
  Резюме: 'Resume',
}

/** A text that has its English above. */
export type HostText = keyof typeof ENGLISH

/** Returns a text of the host in the language that the window's page has now. */
export function translate(text: HostText, window: ShellWindow | null): string {
  return window?.language === 'en' ? ENGLISH[text] : text
}
