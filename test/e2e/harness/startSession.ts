import { spawn } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { endWithUs, firstLine, stop } from '../../../scripts/lib/app.mjs'
import { findOnPath } from '../../../scripts/lib/setup.mjs'

export const HAS_SESSION = Boolean(findOnPath('dbus-daemon') && findOnPath('gnome-keyring-daemon'))

/** Of a bus that starts no services of the machine. */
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
 * A session bus with an unlocked keyring that lives in `home`, apart from those of whoever runs the tests. The
 * answered environment leads programs to it.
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
    // With no more than this it says where it listens, and so that it does.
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
