import { createInterface } from 'node:readline'
import type { CallChannel } from '../../../src/bridge/channels'
import { createShell } from '../../../src/main/shell/createShell'
import type { ShellWindow } from '../../../src/main/shell/types'

/**
 * A host without logic. Tests call the shell's methods by JSON lines on its standard input, and get results and events
 * as JSON lines from its output. `startShell.ts` does both for them.
 */
interface Command {
  id: number
  /** A method of the shell, or of one of its services: "secrets.encrypt", "window.load". */
  method: string
  args: unknown[]
}

const answers: Record<string, unknown> = {}
const tell = (line: object) => process.stdout.write(`${JSON.stringify(line)}\n`)
const report =
  (event: string) =>
  (...args: unknown[]) => {
    tell({ event, args })
    return answers[event]
  }

const shell = await createShell({ name: 'zelvora', appDir: process.env.APP_DIR ?? '' })
let window: ShellWindow | null = null

const own: Record<string, (...args: never[]) => unknown> = {
  /** Sets what the listeners of an event return. */
  answer: (event: string, value: unknown) => void (answers[event] = value),
  openWindow(indexFile: string) {
    window = shell.createWindow({ width: 900, height: 600, title: 'Shell test', indexFile })
    for (const event of [
      'closed',
      'ready-to-show',
      'will-navigate',
      'window-open',
      'render-process-gone',
      'did-fail-load',
      'unresponsive',
    ] as const) {
      window.on(event, report(event) as never)
    }
    window.on('unload-refused', () => Promise.resolve(report('unload-refused')() === true))
    return window.load()
  },
  echo: (channel: CallChannel) =>
    shell.handle(channel, (...args) => {
      if (args[0] === 'refuse') throw new Error('Отказано')
      return { args }
    }),
  ask: (options: never) => shell.showMessageBox(options, window),
  pick: (options: never) => shell.pickFile(options, window),
  notify: (title: string, body: string) =>
    shell.notifications.show({ title, body, onClick: report('notification-click') }),
  encrypt: async (text: string) => (await shell.secrets.encrypt(text)).toString('base64'),
  decrypt: async (data: string) => (await shell.secrets.decrypt(Buffer.from(data, 'base64'))).text,
}

for (const event of ['second-instance', 'window-all-closed'] as const) shell.on(event, report(event) as never)
shell.on('will-quit', (event) => {
  if (report('will-quit')() === 'hold') event.preventDefault()
})

const commands = createInterface(process.stdin)
commands.on('line', (line) => {
  const { id, method, args } = JSON.parse(line) as Command
  void (async () => {
    try {
      const [service, name] = method.includes('.') ? (method.split('.') as [string, string]) : ['', method]
      const target =
        service === 'window' ? window : service ? shell[service as 'secrets'] : own[name] ? own : shell
      const call = (target as unknown as Record<string, (...args: unknown[]) => unknown>)[name]
      if (!call) throw new Error(`The shell has no ${method}`)
      tell({ id, value: (await call.apply(target, args)) ?? null })
    } catch (error) {
      tell({ id, error: (error as Error).message })
    }
  })()
})
if (await shell.requestSingleInstance()) {
  // Ends with the test, even when that has failed.
  commands.on('close', () => process.exit())
  tell({ event: 'started', args: [] })
} else shell.quit()
