import { homedir } from 'node:os'
import { findExecutable } from './findExecutable'
import { runProgram } from './runProgram'
import type { FilePickerOptions, MessageBoxOptions } from './types'

/** Native dialogs by the system's `zenity`, attached to the window with this process id when there is one. */
export class Zenity {
  private constructor(
    private readonly file: string,
    private readonly title: string,
  ) {}

  /** Null where the system has none, or no display to show its dialogs on. */
  static find(title: string): Zenity | null {
    if (!process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) return null
    const file = findExecutable('zenity')
    return file ? new Zenity(file, title) : null
  }

  async showMessageBox(options: MessageBoxOptions, parentPid: number | null): Promise<number> {
    const { type, message, detail, buttons, defaultId, cancelId } = options
    const { code, output } = await this.run(parentPid, [
      `--${type}`,
      `--title=${this.title}`,
      '--no-markup',
      '--width=440',
      `--text=${detail ? `${message}\n\n${detail}` : message}`,
      // Return presses this button, and Escape none of them.
      `--ok-label=${buttons[defaultId] ?? ''}`,
      ...buttons.filter((_, id) => id !== defaultId).map((label) => `--extra-button=${label}`),
    ])
    if (code === 0) return defaultId
    const pressed = buttons.indexOf(output.trim())
    return pressed < 0 ? cancelId : pressed
  }

  async pickFile(options: FilePickerOptions, parentPid: number | null): Promise<string | null> {
    const patterns = options.extensions.flatMap((extension) => [
      `*.${extension.toLowerCase()}`,
      `*.${extension.toUpperCase()}`,
    ])
    const { code, output } = await this.run(parentPid, [
      '--file-selection',
      `--title=${options.title}`,
      `--filename=${homedir()}/`,
      `--file-filter=${options.filterName} | ${patterns.join(' ')}`,
    ])
    return code === 0 ? output.replace(/\n$/, '') : null
  }

  private async run(parentPid: number | null, args: string[]) {
    const parent = parentPid === null ? null : await findWindow(parentPid)
    const attached = parent ? ['--modal', `--attach=${parent}`] : []
    // Nobody would hear the answer to a question that the application left behind.
    return runProgram(this.file, [...args, ...attached], { endsWithUs: true })
  }
}

/** The X window of a process, or null where there is none, no X, or no `xprop` to tell. */
async function findWindow(pid: number): Promise<string | null> {
  if (!findExecutable('xprop')) return null
  const { output } = await runProgram('xprop', ['-root', '_NET_CLIENT_LIST'])
  for (const id of output.match(/0x[0-9a-f]+/g) ?? []) {
    const owner = await runProgram('xprop', ['-id', id, '_NET_WM_PID'])
    if (owner.output.trim().endsWith(`= ${pid}`)) return id
  }
  return null
}
