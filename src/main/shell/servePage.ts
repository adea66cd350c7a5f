import { pathToFileURL } from 'node:url'
import type Protocol from 'devtools-protocol'
import { letPageRead, SERVER_REQUESTS } from './letPageRead'
import { readPageFile } from './pageFiles'
import type { PageSession } from './PageSession'
import type { WindowEvents } from './types'

interface PageRules {
  /** Resolves when the page may be loaded. */
  ready(): Promise<unknown>
  /** Whether the window may navigate to another address. */
  mayLeave(url: string): boolean
  onFailure: WindowEvents['did-fail-load']
}

/** Serves the page's files and blocks navigation to other documents. */
export async function servePage(session: PageSession, indexFile: string, rules: PageRules): Promise<void> {
  const page = pathToFileURL(indexFile).href

  const respond = async ({
    requestId,
    request,
    frameId,
    resourceType,
  }: Protocol.Fetch.RequestPausedEvent) => {
    const isMainPage = resourceType === 'Document' && frameId === session.targetId
    if (isMainPage && request.url.split(/[?#]/)[0] !== page) {
      if (rules.mayLeave(request.url)) return session.send('Fetch.continueRequest', { requestId })
      // With `Aborted`, the current page stays. Other reasons would show the browser's error page.
      return session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    }
    const file = await readPageFile(request.url, indexFile).catch(() => null)
    await rules.ready()
    if (file) {
      return session.send('Fetch.fulfillRequest', {
        requestId,
        responseCode: 200,
        responseHeaders: file.headers,
        body: file.body.toString('base64'),
      })
    }
    await session.send('Fetch.failRequest', { requestId, errorReason: 'AccessDenied' })
    if (isMainPage) rules.onFailure(-10, 'ERR_ACCESS_DENIED', request.url, true)
  }

  session.on('Fetch.requestPaused', (request) => {
    const isServed = request.resourceType !== 'XHR' || request.request.url.startsWith('file:')
    ;(isServed ? respond(request) : letPageRead(session, request)).catch(() => {
      // The page has cancelled the request.
    })
  })
  await session.send('Fetch.enable', {
    patterns: [{ urlPattern: 'file://*' }, { urlPattern: '*', resourceType: 'Document' }, ...SERVER_REQUESTS],
  })
}
