import { parseArgs } from 'node:util'

export interface LaunchArguments {
  port: number
  /** Every request must send it. */
  token: string
  /** The path of the state file. */
  db: string
  apiOrigin: string
}

const DEFAULT_API_ORIGIN = 'http://127.0.0.1:4780'

/** Throws an error for unknown arguments, so that a mistake in the application's call is noticed. */
export function parseLaunchArguments(args: string[]): LaunchArguments {
  const { values } = parseArgs({
    args,
    options: {
      port: { type: 'string' },
      token: { type: 'string' },
      db: { type: 'string' },
      'api-origin': { type: 'string' },
      // Accepted, but not used: no browser is installed here.
      'browsers-path': { type: 'string' },
    },
  })
  const { port, token, db } = values
  if (!port || !/^\d{1,5}$/.test(port)) throw new Error('--port must be a number')
  if (!token) throw new Error('--token is missing')
  if (!db) throw new Error('--db is missing')
  return {
    port: Number(port),
    token,
    db,
    apiOrigin: new URL(values['api-origin'] ?? DEFAULT_API_ORIGIN).origin,
  }
}
