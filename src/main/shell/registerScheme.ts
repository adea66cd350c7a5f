import { mkdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { runProgram } from './runProgram'

interface SchemeOptions {
  scheme: string
  /** The desktop entry's id, without its ending. */
  entry: string
  title: string
  windowClass: string
  /** Picture of the menu entry and of the window in the taskbar. */
  icon: string
  /** Starts the application; the address follows as the last argument. */
  command: string[]
  /** Whether the application also stands in the desktop's menu through this entry. */
  inMenu: boolean
}

/** Makes the application the user's default handler of a scheme: a desktop entry says so, and `xdg-mime` picks it. */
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

/** Only what needs it: some openers take quotes for a part of the program's name. */
function quote(argument: string): string {
  const text = argument.replaceAll('%', '%%')
  return /^[\w@%+=:,./-]+$/.test(text) ? text : `"${text.replace(/["`$\\]/g, '\\$&')}"`
}
