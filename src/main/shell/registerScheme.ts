import { mkdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { runProgram } from './runProgram'

interface SchemeOptions {
  scheme: string
  /** File name of the desktop entry, without `.desktop`. */
  entry: string
  title: string
  windowClass: string
  /** Icon of the menu entry and of the window in the taskbar. */
  icon: string
  /** The command that starts the application. The address is added as its last argument. */
  command: string[]
  /** Whether the entry is also shown in the desktop's menu. */
  inMenu: boolean
}

/**
 * Makes the application the default handler of a URL scheme: writes a desktop entry and selects it with `xdg-mime`.
 */
export async function registerScheme({
  scheme,
  entry,
  title,
  windowClass,
  icon,
  command,
  inMenu,
}: SchemeOptions): Promise<void> {
  const folder = join(process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share'), 'applications')
  const type = `x-scheme-handler/${scheme}`
  const lines = [
    '[Desktop Entry]',
    'Type=Application',
    `Name=${title}`,
    `Exec=${command.map(quote).join(' ')} %u`,
    `StartupWMClass=${windowClass}`,
    `Icon=${icon}`,
    `MimeType=${type};`,
    ...(inMenu ? [] : ['NoDisplay=true']),
  ]
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, `${entry}.desktop`), `${lines.join('\n')}\n`)
  const { code } = await runProgram('xdg-mime', ['default', `${entry}.desktop`, type])
  if (code !== 0) throw new Error(`xdg-mime ended with code ${code}`)
}

/** Adds quotes only if necessary, because some desktops treat them as part of the file name. */
function quote(argument: string): string {
  const text = argument.replaceAll('%', '%%')
  return /^[\p{L}\p{N}_@%+=:,./-]+$/u.test(text) ? text : `"${text.replace(/["`$\\]/g, '\\$&')}"`
}
