import { randomBytes } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { parseArgs } from 'node:util'
import { createService } from './createService'

/**
 * A small local version of the service, for development and tests:
 * `node dist/service/service.js --port N [--scenario NAME]`. It prints `{"port":N}` when it is ready.
 *
 * `control.ts` lists the commands for tests, `hhLogin/jobBoard.ts` the inputs that lead to each outcome of an HH
 * sign-in, and `../scenarios` the data that it can start with.
 */

const KEY_BYTES = 32

/** Stored, so that users stay signed in when the service restarts. A build empties the program's own folder. */
function tokenKey(): Buffer {
  const file = fileURLToPath(new URL('../service.key', import.meta.url))
  try {
    // Fails when the file exists, even if another process has created it just now.
    writeFileSync(file, randomBytes(KEY_BYTES), { mode: 0o600, flag: 'wx' })
  } catch {
    if (!existsSync(file)) console.error('the key can’t be stored: sign-ins end with this process')
  }
  const key = existsSync(file) ? readFileSync(file) : randomBytes(KEY_BYTES)
  if (key.length !== KEY_BYTES) throw new Error(`${file} holds no key; delete it`)
  return key
}

const { values } = parseArgs({ options: { port: { type: 'string' }, scenario: { type: 'string' } } })
const { port } = await createService({
  port: Number(values.port ?? 0),
  scenario: values.scenario,
  tokenKey: tokenKey(),
}).catch((error: Error) => {
  // An unknown scenario, or a port that is taken.
  console.error(error.message)
  process.exit(1)
})
console.log(JSON.stringify({ port }))
