import { pathToFileURL } from 'node:url'
import type Protocol from 'devtools-protocol'
import { readPageFile } from './pageFiles'
import type { PageSession } from './PageSession'
import type { WindowEvents } from './types'

interface PageKeeper {
  /** Settles when a page may be let in. */
  ready(): Promise<unknown>
  /** Decides on an address that would take the page's place. */
  mayLeave(url: string): boolean
  onFailure: WindowEvents['did-fail-load']
}

/** Answers the page's requests for files, and keeps other documents out of its window. */
export async function servePage(session: PageSession, indexFile: string, keeper: PageKeeper): Promise<void> {
  const page = pathToFileURL(indexFile).href

  const answer = async ({ requestId, request, frameId, resourceType }: Protocol.Fetch.RequestPausedEvent) => {
    const isMainPage = resourceType === 'Document' && frameId === session.targetId
    if (isMainPage && request.url.split(/[?#]/)[0] !== page) {
      if (keeper.mayLeave(request.url)) return session.send('Fetch.continueRequest', { requestId })
      // An aborted request leaves the page as it is, where a failed one would show the browser's error.
      return session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    }
    const file = await readPageFile(request.url, indexFile).catch(() => null)
    await keeper.ready()
    if (file) {
      return session.send('Fetch.fulfillRequest', {
        requestId,
        responseCode: 200,
        responseHeaders: file.headers,
        body: file.body.toString('base64'),
      })
    }
    await session.send('Fetch.failRequest', { requestId, errorReason: 'AccessDenied' })
    if (isMainPage) keeper.onFailure(-10, 'ERR_ACCESS_DENIED', request.url, true)
  }

  session.on('Fetch.requestPaused', (request) => {
    answer(request).catch(() => {
      // The page gave the request up meanwhile.
    })
  })
  await session.send('Fetch.enable', {
    patterns: [{ urlPattern: 'file://*' }, { urlPattern: '*', resourceType: 'Document' }],
  })
}
