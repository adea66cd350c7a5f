import type Protocol from 'devtools-protocol'
import type { PageSession } from './PageSession'

/** What the page asks servers for: the browser's own questions before, and the answers. */
export const SERVER_REQUESTS: Protocol.Fetch.RequestPattern[] = [
  { urlPattern: 'http*', resourceType: 'XHR' },
  { urlPattern: 'http*', resourceType: 'XHR', requestStage: 'Response' },
]

const ALLOWED = { name: 'Access-Control-Allow-Origin', value: 'null' }

/**
 * Lets the page read the answers of servers, which needn't know that its origin is "null": it is a file. Its
 * Content-Security-Policy says which servers it may ask. The browser asks before most requests whether it may send them;
 * an answer from here also saves the way to the server.
 */
export function letPageRead(session: PageSession, paused: Protocol.Fetch.RequestPausedEvent): Promise<void> {
  const { requestId, request, responseStatusCode, responseStatusText, responseHeaders = [] } = paused
  if (request.method === 'OPTIONS') {
    return session.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: 204,
      responseHeaders: [
        ALLOWED,
        { name: 'Access-Control-Allow-Methods', value: '*' },
        {
          name: 'Access-Control-Allow-Headers',
          value: request.headers['Access-Control-Request-Headers'] ?? '',
        },
        { name: 'Access-Control-Max-Age', value: '7200' },
      ],
    })
  }
  if (!responseStatusCode || isForeignPage(request, responseStatusCode, responseHeaders)) {
    return session.send('Fetch.continueRequest', { requestId })
  }
  return session.send('Fetch.continueResponse', {
    requestId,
    responseCode: responseStatusCode,
    // Without a text the browser refuses statuses that it doesn't know, such as 520, and the page would wait in vain.
    responsePhrase: responseStatusText || 'Unknown',
    responseHeaders: [
      ...responseHeaders.filter(({ name }) => !/^access-control-/i.test(name)),
      ALLOWED,
      { name: 'Access-Control-Expose-Headers', value: '*' },
    ],
  })
}

/**
 * Whether something on the way has answered in place of the server, such as a hotel's sign-in or a company's proxy.
 * Without the permission, the page takes that for a broken connection, and asks again. Nothing is on the way to the
 * sidecar, which gets a token of its own.
 */
const isForeignPage = (
  request: Protocol.Network.Request,
  status: number,
  headers: Protocol.Fetch.HeaderEntry[],
) =>
  !request.headers['X-Local-Token'] &&
  (status < 300 || status === 401 || status === 403) &&
  headers.some(({ name, value }) => /^content-type$/i.test(name) && /^text\/html/i.test(value))
