import { randomBytes } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { parseArgs } from 'node:util'
import { createService } from './createService'

/**
 * A small stand-in for the service's server, so that the application runs and is tested on one machine:
 * `node dist/local/service.js --port N [--scenario NAME]`. It prints `{"port":N}` when it listens.
 */

/** Kept above the program's folder, which every build empties, so that a sign-in outlives a restart of the service. */
function tokenKey(): Buffer {
  const file = fileURLToPath(new URL('../service.key', import.meta.url))
  if (existsSync(file)) return readFileSync(file)
  const key = randomBytes(32)
  try {
    writeFileSync(file, key, { mode: 0o600 })
  } catch {
    console.error('the key of the sign-in tokens could not be kept: they end with this run')
  }
  return key
}

const { values } = parseArgs({ options: { port: { type: 'string' }, scenario: { type: 'string' } } })
const { port } = await createService({
  port: Number(values.port ?? 0),
  scenario: values.scenario,
  tokenKey: tokenKey(),
})
console.log(JSON.stringify({ port }))
