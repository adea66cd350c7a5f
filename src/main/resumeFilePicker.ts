import { basename } from 'node:path'
import type { ResumeRef } from '../bridge/channels'
import { liveWindow } from './liveWindow'
import type { Shell, ShellWindow } from './shell/types'
import { translate } from './translate'

/** Returns a function that lets the user choose a resume file; it resolves to null if they cancel. */
export function createResumeFilePicker(shell: Pick<Shell, 'pickFile'>, getWindow: () => ShellWindow | null) {
  return async (): Promise<ResumeRef | null> => {
    const window = liveWindow(getWindow())
    const path = await shell.pickFile(
      {
        title: translate('Выберите файл резюме для внешних откликов', window),
        filterName: translate('Резюме', window),
        extensions: ['pdf', 'doc', 'docx', 'rtf', 'txt'],
      },
      window,
    )
    return path ? { path, name: basename(path) } : null
  }
}
