import { homedir } from 'node:os'
import { findExecutable } from './findExecutable'
import { runProgram } from './runProgram'
import type { FilePickerOptions, MessageBoxOptions } from './types'

/** Shows native dialogs with the program `zenity`. A dialog stays in front of its `parent`, an X window. */
export class Zenity {
  private constructor(
    private readonly file: string,
    private readonly title: string,
  ) {}

  /** Returns null if zenity is not installed or there is no display. */
  static find(title: string): Zenity | null {
    if (!process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) return null
    const file = findExecutable('zenity')
    return file ? new Zenity(file, title) : null
  }

  /**
   * Returns the X window of a process, or null if dialogs can't belong to it: on Wayland, without `xprop`, and since
   * zenity 4, which ignores `--attach`.
   */
  async findParent(pid: number): Promise<string | null> {
    const { output } = await runProgram(this.file, ['--version'])
    return parseInt(output) < 4 ? findWindow(pid) : null
  }

  async showMessageBox(options: MessageBoxOptions, parent: string | null): Promise<number> {
    const { type, message, detail, buttons, defaultId, cancelId } = options
    const { code, output } = await this.run(parent, [
      `--${type}`,
      `--title=${this.title}`,
      '--no-markup',
      '--width=440',
      `--text=${detail ? `${message}\n\n${detail}` : message}`,
      // Enter clicks this button. Escape closes the dialog without a click.
      `--ok-label=${buttons[defaultId] ?? ''}`,
      ...buttons.filter((_, id) => id !== defaultId).map((label) => `--extra-button=${label}`),
    ])
    if (code === 0) return defaultId
    const clicked = buttons.indexOf(output.trim())
    return clicked < 0 ? cancelId : clicked
  }

  async pickFile(options: FilePickerOptions, parent: string | null): Promise<string | null> {
    const patterns = options.extensions.flatMap((extension) => [
      `*.${extension.toLowerCase()}`,
      `*.${extension.toUpperCase()}`,
    ])
    const { code, output } = await this.run(parent, [
      '--file-selection',
      `--title=${options.title}`,
      `--filename=${homedir()}/`,
      `--file-filter=${options.filterName} | ${patterns.join(' ')}`,
    ])
    return code === 0 ? output.replace(/\n$/, '') : null
  }

  private run(parent: string | null, args: string[]) {
    const attached = parent ? ['--modal', `--attach=${parent}`] : []
    // A dialog must not stay open when the application has ended.
    return runProgram(this.file, [...args, ...attached], { endsWithUs: true })
  }
}

/** Returns the X window of a process, or null if there is none or `xprop` is not installed. */
async function findWindow(pid: number): Promise<string | null> {
  if (!findExecutable('xprop')) return null
  const { output } = await runProgram('xprop', ['-root', '_NET_CLIENT_LIST'])
  for (const id of output.match(/0x[0-9a-f]+/g) ?? []) {
    const owner = await runProgram('xprop', ['-id', id, '_NET_WM_PID'])
    if (owner.output.trim().endsWith(`= ${pid}`)) return id
  }
  return null
}
