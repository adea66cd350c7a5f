import type { RecoveryQuestion } from './rendererRecovery'
import type { MessageBoxOptions } from './shell/types'

/** Shows a message box on the window; answers the index of the pressed button. */
export type ShowMessageBox = (options: MessageBoxOptions) => Promise<number>

export const UNLOAD_PROMPT: MessageBoxOptions = {
  type: 'warning',
  buttons: ['Остаться', 'Закрыть без сохранения'],
  defaultId: 0,
  cancelId: 0,
  message: 'Черновик статьи не сохранён или публикация ещё идёт',
  detail: 'Если закрыть сейчас, несохранённые правки пропадут.',
}

/** Asks whether to leave a page that objects to being closed. */
export async function confirmLeaveDespiteUnload(showMessageBox: ShowMessageBox): Promise<boolean> {
  return (await showMessageBox(UNLOAD_PROMPT)) === 1
}

const RELOAD_QUESTIONS: Record<RecoveryQuestion, Pick<MessageBoxOptions, 'buttons' | 'message'>> = {
  unresponsive: {
    buttons: ['Подождать', 'Перезагрузить окно'],
    message: 'Окно Zelvora не отвечает',
  },
  crashed: {
    buttons: ['Закрыть', 'Перезагрузить окно'],
    message: 'Окно Zelvora несколько раз подряд завершилось с ошибкой',
  },
}

/** Asks whether to reload a page that crashed or hangs. */
export async function confirmReload(
  showMessageBox: ShowMessageBox,
  kind: RecoveryQuestion,
): Promise<boolean> {
  const button = await showMessageBox({
    type: 'warning',
    ...RELOAD_QUESTIONS[kind],
    defaultId: 1,
    cancelId: 0,
    detail: 'Запущенные задачи продолжают работать в фоне — перезагрузка окна их не прерывает.',
  })
  return button === 1
}
