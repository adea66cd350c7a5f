import { execFileSync, spawn, type ChildProcess, type StdioOptions } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'

export interface Desktop {
  home: string
  env: Record<string, string>
  /** Runs a program on this desktop and answers what it printed. */
  run(program: string, ...args: string[]): string
  stop(): void
}

/** A session bus that starts no services of the machine. */
const BUS_CONFIG = `<busconfig>
  <type>session</type>
  <listen>unix:tmpdir=/tmp</listen>
  <policy context="default">
    <allow send_destination="*" eavesdrop="true"/>
    <allow eavesdrop="true"/>
    <allow own="*"/>
  </policy>
</busconfig>`

/** A desktop of the test's own: display, window manager, session bus, unlocked keyring, and a home folder. */
export async function startDesktop(): Promise<Desktop> {
  const home = mkdtempSync(join(tmpdir(), 'zelvora-desktop-'))
  const env: Record<string, string> = {
    PATH: process.env.PATH ?? '',
    HOME: home,
    LANG: 'C.UTF-8',
    // The last resort of the system's opener.
    BROWSER: 'false',
  }
  const busConfig = join(home, 'bus.conf')
  writeFileSync(busConfig, BUS_CONFIG)
  const started: ChildProcess[] = []
  const start = (program: string, args: string[], stdio: StdioOptions = 'ignore') => {
    const child = spawn(program, args, { env, stdio })
    started.push(child)
    return child
  }

  const [display, bus] = await Promise.all([
    firstLine(
      start(
        'Xvfb',
        ['-displayfd', '3', '-screen', '0', '1200x900x24'],
        ['ignore', 'ignore', 'ignore', 'pipe'],
      ).stdio[3],
    ),
    firstLine(
      start(
        'dbus-daemon',
        ['--config-file', busConfig, '--nofork', '--print-address'],
        ['ignore', 'pipe', 'ignore'],
      ).stdout,
    ),
  ])
  env.DISPLAY = `:${display}`
  env.DBUS_SESSION_BUS_ADDRESS = bus
  start('openbox', [])
  const keyring = start(
    'gnome-keyring-daemon',
    ['--foreground', '--unlock', '--components=secrets'],
    ['pipe', 'pipe', 'ignore'],
  )
  ;(keyring.stdin as Writable).end('password')
  await firstLine(keyring.stdout)

  return {
    home,
    env,
    run: (program, ...args) =>
      execFileSync(program, args, { env, encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] }).trim(),
    stop() {
      for (const child of started.reverse()) child.kill()
      rmSync(home, { recursive: true, force: true, maxRetries: 5, retryDelay: 50 })
    },
  }
}

function firstLine(output: unknown): Promise<string> {
  return new Promise((resolve, reject) => {
    let text = ''
    ;(output as Readable).on('data', (chunk: Buffer) => {
      text += chunk.toString()
      if (text.includes('\n')) resolve(text.slice(0, text.indexOf('\n')))
    })
    ;(output as Readable).on('end', () => reject(new Error('The program ended before it was ready')))
  })
}
