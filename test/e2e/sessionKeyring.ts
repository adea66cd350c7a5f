/*
 * Starts a private message bus and then a keyring daemon on it, and hands out the environment that
 * leads to both. The caller has to call stop, which ends them in reverse order.
 */
import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { findOnPath } from '../../scripts/lib/setup.mjs'

export const HAS_KEYRING = Boolean(findOnPath('dbus-daemon') && findOnPath('gnome-keyring-daemon'))

/**
 * A session bus with an unlocked keyring that lives in `folder`, apart from those of whoever runs the tests. The
 * answered environment leads programs to it.
 */
export async function startKeyring(folder: string) {
  const data = join(folder, 'data')
  const runtime = join(folder, 'runtime')
  mkdirSync(data, { recursive: true })
  // Works only after the line above has created the folder, as this call makes no parents. A
  // runtime folder must be open to its owner alone.
  mkdirSync(runtime, { mode: 0o700 })
  const bus = spawn('dbus-daemon', ['--session', '--nofork', '--print-address'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  const [address] = (await once(bus.stdout, 'data')) as [Buffer]
  const env = {
    DBUS_SESSION_BUS_ADDRESS: address.toString().trim(),
    XDG_DATA_HOME: data,
    XDG_RUNTIME_DIR: runtime,
  }
  const keyring = spawn('gnome-keyring-daemon', ['--unlock', '--foreground', '--components=secrets'], {
    env: { ...process.env, ...env },
    stdio: ['pipe', 'ignore', 'ignore'],
  })
  // The daemon reads the password up to the end of its input, so the stream has to be closed.
  keyring.stdin.end('password')

  const end = async (child: ChildProcess) => {
    // Listens before the kill so that the exit can't be missed. If the signal can't be sent
    // because the process is gone, there is nothing to wait for.
    const ended = once(child, 'exit')
    if (child.kill()) await ended
  }
  return {
    env,
    async stop() {
      await end(keyring)
      await end(bus)
    },
  }
}
