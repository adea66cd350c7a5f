import { spawn } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { endWithUs, firstLine, stop } from '../../../scripts/lib/app.mjs'
import { findOnPath } from '../../../scripts/lib/setup.mjs'

export const HAS_SESSION = Boolean(findOnPath('dbus-daemon') && findOnPath('gnome-keyring-daemon'))

/** Allows everything, and starts no services of the system. */
const BUS_CONFIG = `<busconfig>
  <type>session</type>
  <listen>unix:tmpdir=/tmp</listen>
  <policy context="default">
    <allow send_destination="*" eavesdrop="true"/>
    <allow eavesdrop="true"/>
    <allow own="*"/>
  </policy>
</busconfig>`

/**
 * Starts a session bus and an unlocked keyring, separate from those of the user who runs the tests. Programs use them
 * when they start with the returned `env`.
 */
export async function startSession(home: string) {
  const config = join(home, 'bus.conf')
  writeFileSync(config, BUS_CONFIG)
  const bus = spawn('dbus-daemon', ['--config-file', config, '--nofork', '--print-address'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  endWithUs(bus)
  const env = { DBUS_SESSION_BUS_ADDRESS: await firstLine(bus.stdout, 'the session bus') }
  const keyring = spawn('gnome-keyring-daemon', ['--foreground', '--unlock', '--components=secrets'], {
    // In this minimal environment it prints its address, which shows that it is ready.
    env: { PATH: process.env.PATH, HOME: home, ...env },
    stdio: ['pipe', 'pipe', 'ignore'],
  })
  endWithUs(keyring)
  keyring.stdin.end('password')
  await firstLine(keyring.stdout, 'the keyring')

  return {
    env,
    async stop() {
      await stop(keyring)
      await stop(bus)
    },
  }
}
