import { createHash } from 'node:crypto'
import { open } from 'node:fs/promises'
import { fetchTrusted, type Offer } from './feed'

/** The download is cancelled if no data arrives for this long. */
const STALL_MS = 60_000

interface Download {
  offer: Offer
  feedUrl: string
  file: string
  http: typeof fetch
  /** Called with the progress in per cent, including fractions. */
  onProgress: (percent: number) => void
}

/** Downloads an archive into `file`. Throws unless its size and digest match the feed. */
export async function downloadArchive({ offer, feedUrl, file, http, onProgress }: Download): Promise<void> {
  const abort = new AbortController()
  const stalled = setTimeout(() => abort.abort(new Error('the download stalled')), STALL_MS)
  const output = await open(file, 'w', 0o600)
  try {
    const response = await fetchTrusted(offer.url, feedUrl, http, abort.signal)
    const hash = createHash('sha512')
    let received = 0
    for await (const chunk of (response.body ?? []) as AsyncIterable<Uint8Array>) {
      stalled.refresh()
      received += chunk.length
      if (received > offer.size) throw new Error('the archive is larger than announced')
      hash.update(chunk)
      await output.writeFile(chunk)
      onProgress((received / offer.size) * 100)
    }
    if (received !== offer.size) throw new Error(`the archive ended after ${received} of ${offer.size} bytes`)
    if (hash.digest('hex') !== offer.sha512) throw new Error('the archive is not the one that was announced')
  } finally {
    clearTimeout(stalled)
    await output.close()
  }
}
