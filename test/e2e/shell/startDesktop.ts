import { execFileSync, spawn } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Readable } from 'node:stream'
import { endWithUs, firstLine, removeFolder, stop } from '../../../scripts/lib/app.mjs'
import { startSession } from '../harness/startSession'

export type Desktop = Awaited<ReturnType<typeof startDesktop>>

/** Starts a separate desktop: display, window manager, session bus, unlocked keyring and home folder. */
export async function startDesktop() {
  const home = mkdtempSync(join(tmpdir(), 'zelvora-desktop-'))
  const display = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1200x900x24'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  })
  endWithUs(display)
  const [number, session] = await Promise.all([
    firstLine(display.stdio[3] as Readable, 'the display'),
    startSession(home),
  ])
  const env: Record<string, string> = {
    PATH: process.env.PATH ?? '',
    HOME: home,
    LANG: 'C.UTF-8',
    // The system's opener tries it last.
    BROWSER: 'false',
    DISPLAY: `:${number}`,
    ...session.env,
  }
  const windowManager = endWithUs(spawn('openbox', [], { env, stdio: 'ignore' }))

  return {
    home,
    env,
    /** Runs a program on this desktop and returns its output. */
    run: (program: string, ...args: string[]) =>
      execFileSync(program, args, { env, encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] }).trim(),
    async stop() {
      await stop(windowManager)
      await Promise.all([stop(display), session.stop()])
      await removeFolder(home)
    },
  }
}
