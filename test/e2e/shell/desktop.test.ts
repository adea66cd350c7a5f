import { spawn, spawnSync } from 'node:child_process'
import {
  chownSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readlinkSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { endWithUs, removeFolder, stop } from '../../../scripts/lib/app.mjs'
import { DIST } from '../../../scripts/lib/paths.mjs'
import { ensureBrowser } from '../../../scripts/lib/setup.mjs'
import { QUIET_SWITCHES } from '../../../src/main/shell/quietSwitches'
import { startNotificationService } from '../harness/notificationService'
import { type Desktop, startDesktop } from './startDesktop'
import { FakeHost, PAGE_FOLDER, until } from './startShell'

const QUESTION = {
  type: 'warning',
  message: 'Черновик не сохранён',
  detail: '<b>Правки</b> пропадут.',
  buttons: ['Остаться', 'Закрыть'],
  defaultId: 0,
  cancelId: 0,
}

let desktop: Desktop
let host: FakeHost
/** The id of the application's window on the display. */
let window: string

const startHost = ({ env = {} }: { env?: Record<string, string> } = {}) =>
  FakeHost.start({ env: { ...desktop.env, ZELVORA_HEADLESS: '', ZELVORA_DEBUG_PORT: '', ...env } })
/** The id of the window with focus. Empty while the focus changes. */
const activeWindow = () => desktop.run('sh', '-c', 'xdotool getactivewindow || true')
/** The id of the visible window found. Empty if there is none, or if any window closes during the search. */
const visibleWindow = (by: '--class' | '--name', pattern: string) =>
  desktop.run('sh', '-c', `xdotool search --onlyvisible ${by} '${pattern}' || true`)
/** Waits until the application's window has the focus. One that is just closing would be taken for the next dialog. */
const windowInFront = () => until(() => activeWindow() === window)
/** Waits for a window in front of the application's and the given ones, and returns its id. */
const dialogInFront = (...others: string[]) =>
  until(() => [activeWindow()].find((id) => ![window, ...others].includes(id)))
/** Waits for a question over a window, and checks that it stays in front. */
async function questionOver(owner: string) {
  const question = await dialogInFront(owner)
  // Only for a moment.
  desktop.run('sh', '-c', `wmctrl -i -a ${owner}; sleep 0.3`)
  await until(() => activeWindow() === question)
  // Until it has its title, a window of the browser is empty and loses the keys.
  await until(() => /^(Zelvora|Shell test)$/.test(desktop.run('xdotool', 'getwindowname', question)))
}

beforeAll(async () => {
  desktop = await startDesktop()
  host = await startHost()
  await host.call('openWindow', join(PAGE_FOLDER, 'index.html'))
  await host.heard('ready-to-show')
  window = await until(() => visibleWindow('--class', 'zelvora'))
})

afterAll(async () => {
  await host.stop()
  await desktop.stop()
})

beforeEach(() => {
  host.events.length = 0
})

it('brings a minimised window back to the front, in its size', async () => {
  const isMaximised = () => desktop.run('xprop', '-id', window, '_NET_WM_STATE').includes('MAXIMIZED')
  await windowInFront()
  desktop.run('wmctrl', '-i', '-r', window, '-b', 'add,maximized_vert,maximized_horz')
  await until(isMaximised)
  desktop.run('xdotool', 'windowminimize', window)
  await until(() => host.call('window.isMinimized'))
  await host.call('window.restore')
  await host.call('window.focus')
  await windowInFront()
  await until(async () => !(await host.call('window.isMinimized')))
  expect(isMaximised()).toBe(true)
})

/** Root's browser never warns. An ordinary user can't start it in a container that forbids the sandbox. */
const ordinaryUser = process.getuid?.() === 0 ? { uid: 65_534, gid: 65_534 } : {}
const SANDBOX = ['--user', '--map-root-user', '--pid', '--net', '--fork']
const hasSandbox = spawnSync('unshare', [...SANDBOX, 'true'], ordinaryUser).status === 0

it.runIf(hasSandbox)('has no bar above the page that warns an ordinary user of a switch', async () => {
  const home = mkdtempSync(join(tmpdir(), 'zelvora-user-'))
  if (ordinaryUser.uid) chownSync(home, ordinaryUser.uid, ordinaryUser.gid)
  const measure = 'setTimeout(() => (document.title = `bars: ${outerHeight - innerHeight}`), 500)'
  const page = `data:text/html,<title>Page</title><script>${measure}</script>`
  const args = [`--user-data-dir=${home}`, ...QUIET_SWITCHES, `--app=${page}`]
  const env = { ...desktop.env, HOME: home }
  const browser = endWithUs(spawn(ensureBrowser(), args, { ...ordinaryUser, env, stdio: 'ignore' }))
  onTestFinished(async () => {
    await stop(browser)
    await removeFolder(home)
  })
  const [title] = (await until(() => /bars: \d+/.exec(desktop.run('wmctrl', '-l')))) ?? []
  expect(title).toBe('bars: 0')
})

it('asks in a dialog that stays in front of the window', async () => {
  const answers = []
  for (const keys of [['Return'], ['Tab', 'Return'], ['Escape']]) {
    await windowInFront()
    const answer = host.call('ask', { ...QUESTION, cancelId: 1 })
    await questionOver(window)
    desktop.run('xdotool', 'key', ...keys)
    answers.push(await answer)
  }
  expect(answers).toEqual([0, 1, 1])
})

/** Before the tests that make other files and folders: the dialog sometimes opened one of those. */
it('picks a file in a dialog of the desktop', async () => {
  await windowInFront()
  const file = join(desktop.home, 'my cv.PDF')
  writeFileSync(file, '')
  const options = { title: 'Файл', filterName: 'Резюме', extensions: ['pdf'] }
  const picked = host.call('pick', options)
  await dialogInFront()
  // The dialog ignores keys while it reads the folder.
  const isPicked = vi.fn()
  void picked.then(isPicked)
  await until(() => {
    desktop.run('xdotool', 'key', 'Down', 'Return', 'sleep', '0.2')
    return isPicked.mock.calls.length > 0
  })
  expect(await picked).toBe(file)
  await windowInFront()
  const cancelled = host.call('pick', options)
  await dialogInFront()
  desktop.run('xdotool', 'key', 'Escape')
  expect(await cancelled).toBeNull()
})

it.each([
  ['the system has no Unicode locale', { LC_ALL: 'C' }],
  ['a locale is chosen that is not installed', { LC_TIME: 'xx_XX.UTF-8' }],
])('asks in Russian where %s', async (_, env) => {
  await windowInFront()
  const other = await startHost({ env })
  onTestFinished(() => other.stop())
  const answer = other.call('ask', { ...QUESTION, cancelId: 1 })
  await dialogInFront()
  desktop.run('xdotool', 'key', 'Return')
  expect(await answer).toBe(0)
})

it('keeps its question in front of the window, also without a program for dialogs', async () => {
  await windowInFront()
  // Only the browser knows the display.
  const browser = join(desktop.home, 'chromium')
  const script = `#!/bin/sh\nDISPLAY=${desktop.env.DISPLAY} exec ${ensureBrowser()} "$@"\n`
  writeFileSync(browser, script, { mode: 0o755 })
  const other = await startHost({ env: { DISPLAY: '', ZELVORA_BROWSER: browser } })
  onTestFinished(() => other.stop())
  await other.call('openWindow', join(PAGE_FOLDER, 'index.html'))
  await other.heard('ready-to-show')
  const own = await dialogInFront()
  // Many systems delete old files from `/tmp`, but not a socket in use.
  const socket = readlinkSync(join(other.userData, 'chromium', 'SingletonSocket'))
  rmSync(join(dirname(socket), 'SingletonCookie'))
  const answer = other.call('ask', QUESTION)
  await questionOver(own)
  desktop.run('xdotool', 'key', 'Tab', 'Return')
  expect(await answer).toBe(1)
  await until(() => activeWindow() === own)
  // Alt+F4, pressed once too often, closes the question while it opens.
  const closed = other.call('ask', QUESTION)
  desktop.run('wmctrl', '-i', '-c', await dialogInFront(own))
  expect(await closed).toBe(0)
})

it('asks in a dialog of the desktop if the browser can open no other window', async () => {
  await windowInFront()
  // Newer versions ignore the window that their dialog should belong to, so the browser would ask.
  const tools = join(desktop.home, 'dialogs')
  mkdirSync(tools)
  const zenity = `#!/bin/sh\n[ "$1" = --version ] && exec echo 4.0\nexec ${desktop.run('which', 'zenity')} "$@"\n`
  writeFileSync(join(tools, 'zenity'), zenity, { mode: 0o755 })
  const other = await startHost({ env: { PATH: `${tools}:${desktop.env.PATH}` } })
  onTestFinished(() => other.stop())
  await other.call('openWindow', join(PAGE_FOLDER, 'index.html'))
  await other.heard('ready-to-show')
  const own = await dialogInFront()
  rmSync(dirname(readlinkSync(join(other.userData, 'chromium', 'SingletonSocket'))), { recursive: true })
  const answer = other.call('ask', { ...QUESTION, cancelId: 1 })
  await dialogInFront(own)
  desktop.run('xdotool', 'key', 'Return')
  expect(await answer).toBe(0)
})

it('shows notifications and hears their clicks, where the desktop has them', async () => {
  expect(await host.call('notifications.isSupported')).toBe(false)
  expect(await host.call('notify', 'Отклик', 'готов')).toBe(false)
  const service = await startNotificationService(desktop.env.DBUS_SESSION_BUS_ADDRESS ?? '')
  expect(await host.call('notifications.isSupported')).toBe(true)
  expect(await host.call('notify', 'Отклик', 'C++ <b> & Qt')).toBe(true)
  expect(await host.call('notify', 'Другой', '')).toBe(true)
  expect(service.shown[0]).toMatchObject({
    title: 'Отклик',
    body: 'C++ &lt;b&gt; &amp; Qt',
    actions: ['default', ''],
  })
  service.click(service.shown[0]?.id ?? 0)
  await host.heard('notification-click')
  expect(host.count('notification-click')).toBe(1)
  service.stop()
})

it('keeps secrets for later starts, and only unchanged ones', async () => {
  const secret = await host.call<string>('encrypt', 'жетон')
  expect(Buffer.from(secret, 'base64').toString()).not.toContain('жетон')
  const other = await startHost()
  expect(await other.call('secrets.isAvailable')).toBe(true)
  expect(await other.call('decrypt', secret)).toBe('жетон')
  const changed = Buffer.from(secret, 'base64')
  changed[changed.length - 1]! ^= 1
  await expect(other.call('decrypt', changed.toString('base64'))).rejects.toThrow()
  await other.stop()
})

/** Without GNOME, KDE or the like, `xdg-open` breaks a command at each space, also within quotes. */
it.runIf(!DIST.includes(' '))('hears links of its own scheme', async () => {
  await host.call('registerScheme', 'zelvora')
  await until(() => desktop.run('xdg-mime', 'query', 'default', 'x-scheme-handler/zelvora'))
  desktop.run('xdg-open', 'zelvora://open?a=1&b=2')
  const [argv] = await host.heard('second-instance')
  expect(argv).toContain('zelvora://open?a=1&b=2')
})

it('opens addresses with the desktop, else in the browser of its window, and says when nothing took one', async () => {
  // The only application for web addresses.
  const applications = join(desktop.home, '.local/share/applications')
  const browser = join(desktop.home, 'browser')
  writeFileSync(browser, `#!/bin/sh\necho "$1" > ${desktop.home}/opened\n`, { mode: 0o755 })
  mkdirSync(applications, { recursive: true })
  writeFileSync(join(applications, 'test.desktop'), `[Desktop Entry]\nType=Application\nExec=${browser} %u\n`)
  desktop.run('xdg-mime', 'default', 'test.desktop', 'x-scheme-handler/https')

  await host.call('openExternal', 'https://hh.example/?q=a b&c=$(id)')
  expect(readFileSync(join(desktop.home, 'opened'), 'utf8')).toBe('https://hh.example/?q=a%20b&c=$(id)\n')

  // The browser of the window helps out with web addresses, where somebody can see it.
  const spare = join(desktop.home, 'spare')
  writeFileSync(spare, `#!/bin/sh\necho "$@" > ${spare}-opened\n`, { mode: 0o755 })
  // For root, newer versions report success even if the browser refused to start.
  const refusal = process.getuid?.() === 0 ? 'echo "root without --no-sandbox" >&2' : 'exit 3'
  const tools = join(desktop.home, 'tools')
  mkdirSync(tools)
  writeFileSync(join(tools, 'xdg-open'), `#!/bin/sh\n${refusal}\n`, { mode: 0o755 })
  const env = { ZELVORA_BROWSER: spare, PATH: `${tools}:${desktop.env.PATH}` }
  const [visible, headless] = await Promise.all([
    startHost({ env }),
    startHost({ env: { ...env, ZELVORA_HEADLESS: '1' } }),
  ])
  onTestFinished(() => visible.stop())
  onTestFinished(() => headless.stop())
  const refused = 'https://refuse.example/'
  await expect(headless.call('openExternal', refused)).rejects.toThrow('No application')
  await expect(visible.call('openExternal', 'mailto:hr@refuse.example')).rejects.toThrow('No application')
  expect(existsSync(`${spare}-opened`)).toBe(false)
  await visible.call('openExternal', refused)
  // On a busy machine the call doesn't wait for it.
  const opened = await until(() => existsSync(`${spare}-opened`) && readFileSync(`${spare}-opened`, 'utf8'))
  expect(opened).toMatch(/^--user-data-dir=.* https:\/\/refuse\.example\/\n$/)
})

it('closes by the window’s own button', async () => {
  desktop.run('wmctrl', '-i', '-c', window)
  await host.heard('window-all-closed')
  expect(host.events.map(({ event }) => event)).toEqual(['closed', 'window-all-closed'])
})

it('takes an open question along when it ends', async () => {
  void host.call('ask', QUESTION)
  const dialog = () => visibleWindow('--name', '^Zelvora$')
  await until(dialog)
  await host.kill('SIGTERM')
  await until(() => !dialog())
})
