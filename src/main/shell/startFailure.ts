/*
 * Turns an error from starting the application into the options of an error box whose single
 * button is both default and cancel choice. A program that couldn't be started is recognised
 * first; `describeReason` words the other cases, falling back to the error's own text.
 */
import type { MessageBoxOptions } from './types'

const messageBox = (message: string, detail: string): MessageBoxOptions => ({
  type: 'error',
  message,
  detail,
  buttons: ['Закрыть'],
  defaultId: 0,
  cancelId: 0,
})

export const NO_BROWSER = messageBox(
  'Не найден Chromium, в котором открывается окно Zelvora',
  'Установите пакет chromium или Google Chrome и запустите Zelvora снова.',
)

/** The message that the user sees when the application can't open its window. */
export function describeStartFailure(error: unknown, userDataDir: string): MessageBoxOptions {
  const { syscall } = error as NodeJS.ErrnoException
  // Node appends the program to this field, as in `spawn /opt/chromium`, so only the start is
  // compared. Checked later, an EACCES from the browser's file would be blamed on the data folder.
  if (syscall?.startsWith('spawn')) return NO_BROWSER
  return messageBox('Окно Zelvora не открылось', describeReason(error, userDataDir))
}

function describeReason(error: unknown, userDataDir: string): string {
  const { code = '', syscall } = error as NodeJS.ErrnoException
  if (code === 'ENOSPC' || code === 'EDQUOT') {
    return 'На диске нет свободного места. Освободите немного и запустите Zelvora снова.'
  }
  if (['EACCES', 'EPERM', 'EROFS'].includes(code) || syscall === 'mkdir') {
    return `Zelvora не может записывать в папку со своими данными:\n${userDataDir}`
  }
  const reason = error instanceof Error ? error.message : String(error)
  return `Попробуйте запустить Zelvora ещё раз.\n\n${reason}`
}
