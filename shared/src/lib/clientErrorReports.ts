import { api } from '@shared/api'
import { isCancellation } from './isCancellation'

const WINDOW_MS = 60_000
const MAX_REPORTS_PER_MINUTE = 10
const MAX_MESSAGE = 500
const MAX_STACK = 4000

/** Reports of the last minute. */
let sent: { key: string; at: number }[] = []

/**
 * Reports an error of the interface to the service's developers: the same error once a minute, ten reports a minute in
 * all. Never throws, since that would be the next error to report.
 */
export function sendClientError(kind: string, error: unknown, info?: string): void {
  try {
    send(kind, error, info)
  } catch {
    // Any value can be thrown, even one whose members throw when they are read.
  }
}

function send(kind: string, error: unknown, info?: string): void {
  const message = describe(error).slice(0, MAX_MESSAGE)
  // The browser reports an interrupted resize loop as an error, although nothing has failed.
  if (isCancellation(error) || message.includes('ResizeObserver loop')) return
  const now = Date.now()
  const key = `${kind}|${message}`
  sent = sent.filter(({ at }) => now - at < WINDOW_MS)
  if (sent.length >= MAX_REPORTS_PER_MINUTE || sent.some((report) => report.key === key)) return
  sent.push({ key, at: now })
  void api.reportClientError({
    kind,
    message,
    info: info || undefined,
    path: currentPath() || undefined,
    stack: error instanceof Error ? error.stack?.slice(0, MAX_STACK) : undefined,
  })
}

function describe(error: unknown): string {
  if (error instanceof Error) return `${error.name}: ${error.message}`
  if (typeof error === 'string') return error
  try {
    return JSON.stringify(error) ?? String(error)
  } catch {
    return String(error)
  }
}

/** The current path without its query, which may contain what the user typed. */
function currentPath(): string {
  const { pathname, hash } = window.location
  return hash.startsWith('#/') ? pathname + hash.split('?', 1)[0] : pathname
}
