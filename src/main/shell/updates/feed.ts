/** The newest version that the feed offers, with all that is needed to check its archive. */
export interface Offer {
  version: string
  /** Where the archive lies; in the feed it may be relative to the feed itself. */
  url: string
  size: number
  /** In lower-case hexadecimal. */
  sha512: string
}

const VERSION = /^\d+\.\d+\.\d+$/
const FEED_TIMEOUT_MS = 30_000

/** Reads the feed; fails unless it names a version, and an archive that can be checked. */
export async function readFeed(feedUrl: string, http: typeof fetch): Promise<Offer> {
  const answer = await fetchTrusted(feedUrl, feedUrl, http, AbortSignal.timeout(FEED_TIMEOUT_MS))
  const feed: unknown = await answer.json()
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
 * Fetches over HTTPS only, redirects included. A feed on this very machine, as tests have it, may send its archives
 * over plain HTTP from here too.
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
  const answer = await http(url, { signal }).catch((error: unknown) => {
    // "fetch failed" alone tells nobody anything
    const reason = error instanceof Error ? (error.cause ?? error) : error
    throw new Error(`${url}: ${reason instanceof Error ? reason.message : String(reason)}`)
  })
  requireTrust(answer.url)
  if (!answer.ok) throw new Error(`${url} answered ${answer.status}`)
  return answer
}

function isLoopback(url: string): boolean {
  const { protocol, hostname } = new URL(url)
  return protocol === 'http:' && hostname === '127.0.0.1'
}

/** Whether `version` is later than `than`; a feed never takes a copy back to an older version. */
export function isNewer(version: string, than: string): boolean {
  const [a, b] = [version, than].map((text) => text.split('.').map(Number))
  const difference = a?.map((number, index) => number - (b?.[index] ?? 0)).find((step) => step !== 0)
  return (difference ?? 0) > 0
}
