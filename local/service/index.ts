import { randomBytes } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { parseArgs } from 'node:util'
import { createService } from './createService'

/**
 * A small stand-in for the service's server, so that the application runs and is tested on one machine:
 * `node dist/service/service.js --port N [--scenario NAME]`. It prints `{"port":N}` when it listens.
 *
 * `control.ts` lists what tests may ask of it, `hhLogin/jobBoard.ts` what to type to meet each turn of an HH sign-in,
 * and `../scenarios` holds the situations that it can start in.
 */

const KEY_BYTES = 32

/** Kept above the program's folder, which every build empties, so that a sign-in outlives a restart of the service. */
function tokenKey(): Buffer {
  const file = fileURLToPath(new URL('../service.key', import.meta.url))
  try {
    // Fails when there is one already, also one that another start made a moment ago.
    writeFileSync(file, randomBytes(KEY_BYTES), { mode: 0o600, flag: 'wx' })
  } catch {
    if (!existsSync(file))
      console.error('the key of the sign-in tokens can’t be kept: they end with this run')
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
})
console.log(JSON.stringify({ port }))
