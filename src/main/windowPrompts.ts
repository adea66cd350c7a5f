import type { RecoveryReason } from './rendererRecovery'
import type { MessageBoxOptions } from './shell/types'
import type { HostText } from './translate'

/** A message box in Russian, still to be translated. */
interface Question extends MessageBoxOptions {
  message: HostText
  detail: HostText
  buttons: HostText[]
}

/** Shows a message box over the window; resolves to the index of the clicked button. */
export type ShowMessageBox = (question: Question) => Promise<number>

export const UNLOAD_PROMPT: Question = {
  type: 'warning',
  buttons: ['Остаться', 'Закрыть без сохранения'],
  defaultId: 0,
  cancelId: 0,
  message: 'Закрыть без сохранения?',
  detail: 'Всё, что ещё не сохранено или не отправлено, пропадёт.',
}

/** Asks whether to close a page that has unsaved work; resolves to true for yes. */
export async function confirmLeaveDespiteUnload(showMessageBox: ShowMessageBox): Promise<boolean> {
  return (await showMessageBox(UNLOAD_PROMPT)) === 1
}

const RELOAD_PROMPTS: Record<RecoveryReason, Pick<Question, 'buttons' | 'message'>> = {
  unresponsive: {
    buttons: ['Подождать', 'Перезагрузить окно'],
    message: 'Окно Zelvora не отвечает',
  },
  crashed: {
    buttons: ['Закрыть', 'Перезагрузить окно'],
    message: 'Окно Zelvora несколько раз подряд завершилось с ошибкой',
  },
}

/** Asks whether to reload a page that crashed or does not respond; resolves to true for yes. */
export async function confirmReload(
  showMessageBox: ShowMessageBox,
  reason: RecoveryReason,
): Promise<boolean> {
  const button = await showMessageBox({
    type: 'warning',
    ...RELOAD_PROMPTS[reason],
    defaultId: 1,
    cancelId: 0,
    detail: 'Запущенные задачи продолжают работать в фоне — перезагрузка окна их не прерывает.',
  })
  return button === 1
}
