/** The newest version in the feed, with what is needed to verify its archive. */
export interface Offer {
  version: string
  /** The archive's address. In the feed it can be relative to the feed's own address. */
  url: string
  size: number
  /** In lower-case hexadecimal. */
  sha512: string
}

const VERSION = /^\d+\.\d+\.\d+$/
const FEED_TIMEOUT_MS = 30_000

/** Reads the feed. Throws if it is malformed. */
export async function readFeed(feedUrl: string, http: typeof fetch): Promise<Offer> {
  const response = await fetchTrusted(feedUrl, feedUrl, http, AbortSignal.timeout(FEED_TIMEOUT_MS))
  const feed: unknown = await response.json()
  const { version, url, size, sha512 } = (feed ?? {}) as Record<string, unknown>
  const isUsable =
    typeof version === 'string' &&
    VERSION.test(version) &&
    typeof url === 'string' &&
    typeof size === 'number' &&
    Number.isSafeInteger(size) &&
    typeof sha512 === 'string' &&
    /^[0-9a-f]{128}$/.test(sha512)
  if (!isUsable) throw new Error('the update feed is malformed')
  return { version, url: new URL(url, feedUrl).href, size, sha512 }
}

/**
 * Fetches over HTTPS only, also after redirects. The exception is a feed on this computer, as in tests: it can use
 * plain HTTP, and so can its archives.
 */
export async function fetchTrusted(
  url: string,
  feedUrl: string,
  http: typeof fetch,
  signal: AbortSignal,
): Promise<Response> {
  const requireTrust = (address: string) => {
    const isTrusted = address.startsWith('https://') || (isLoopback(address) && isLoopback(feedUrl))
    if (!isTrusted) throw new Error(`updates come over HTTPS only: ${address}`)
  }
  requireTrust(url)
  const response = await http(url, { signal }).catch((error: unknown) => {
    // the message "fetch failed" doesn't say why
    const reason = error instanceof Error ? (error.cause ?? error) : error
    throw new Error(`${url}: ${reason instanceof Error ? reason.message : String(reason)}`)
  })
  requireTrust(response.url)
  if (!response.ok) throw new Error(`${url} returned ${response.status}`)
  return response
}

function isLoopback(url: string): boolean {
  const { protocol, hostname } = new URL(url)
  return protocol === 'http:' && hostname === '127.0.0.1'
}

/** Whether `version` is newer than `than`. */
export function isNewer(version: string, than: string): boolean {
  const [a, b] = [version, than].map((text) => text.split('.').map(Number))
  const difference = a?.map((number, index) => number - (b?.[index] ?? 0)).find((step) => step !== 0)
  return (difference ?? 0) > 0
}
