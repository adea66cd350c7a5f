import { api } from '@shared/api'
import { isCancellation } from './isCancellation'

const WINDOW_MS = 60_000
const MAX_REPORTS_PER_MINUTE = 10
const MAX_MESSAGE = 500
const MAX_STACK = 4000

/** What left the window during the last minute. */
let sent: { key: string; at: number }[] = []

/**
 * Tells the service's makers about a failure of the interface. A storm of failures becomes a few reports:
 * the same one once a minute, ten in all. Never throws, since that would be the next failure to report.
 */
export function sendClientError(kind: string, error: unknown, info?: string): void {
  try {
    send(kind, error, info)
  } catch {
    // Any value can be thrown, also one that fails when it is read.
  }
}

function send(kind: string, error: unknown, info?: string): void {
  const message = describe(error).slice(0, MAX_MESSAGE)
  // A cut-short resize loop is the platform's notice, not a failure of the interface.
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

/** The page's path with the router's address, but without its query, which may hold the user's words. */
function currentPath(): string {
  const { pathname, hash } = window.location
  return hash.startsWith('#/') ? pathname + hash.split('?', 1)[0] : pathname
}
