import { basename } from 'node:path'
import type { ResumeRef } from '../bridge/channels'
import { liveWindow } from './liveWindow'
import type { Shell, ShellWindow } from './shell/types'

/** Returns a function that lets the user choose a resume file; it resolves to null if they cancel. */
export function createResumeFilePicker(shell: Pick<Shell, 'pickFile'>, getWindow: () => ShellWindow | null) {
  return async (): Promise<ResumeRef | null> => {
    const path = await shell.pickFile(
      {
        title: 'Выберите файл резюме для внешних откликов',
        filterName: 'Резюме',
        extensions: ['pdf', 'doc', 'docx', 'rtf', 'txt'],
      },
      liveWindow(getWindow()),
    )
    return path ? { path, name: basename(path) } : null
  }
}
