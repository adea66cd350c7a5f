import { parseArgs } from 'node:util'

export interface LaunchArguments {
  port: number
  /** What every request must carry. */
  token: string
  /** The file that keeps the state from one start to the next. */
  db: string
  apiOrigin: string
}

const DEFAULT_API_ORIGIN = 'http://127.0.0.1:4780'

/** Throws on anything that the application does not pass, so that a changed call is noticed at once. */
export function parseLaunchArguments(args: string[]): LaunchArguments {
  const { values } = parseArgs({
    args,
    options: {
      port: { type: 'string' },
      token: { type: 'string' },
      db: { type: 'string' },
      'api-origin': { type: 'string' },
      // Where the real program keeps its browsers; there are none here.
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
