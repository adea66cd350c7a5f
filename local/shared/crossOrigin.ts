import type { IncomingMessage, ServerResponse } from 'node:http'

/** The window's page is a file, whose origin is "null". A development server has a loopback address. */
const MAY_READ = /^(null|http:\/\/(127\.0\.0\.1|localhost)(:\d+)?)$/

interface CrossOriginOptions {
  /** Request headers that a page may send. */
  allowed: string[]
  /** Response headers that a page may read, besides the standard ones. */
  exposed?: string[]
}

/** Sets the CORS headers. Returns true for a preflight request, which is thereby answered. */
export function answerCrossOrigin(
  request: IncomingMessage,
  response: ServerResponse,
  { allowed, exposed = [] }: CrossOriginOptions,
): boolean {
  const { origin } = request.headers
  if (origin && MAY_READ.test(origin)) {
    response.setHeader('Access-Control-Allow-Origin', origin)
    response.setHeader('Vary', 'Origin')
    if (exposed.length) response.setHeader('Access-Control-Expose-Headers', exposed.join(', '))
  }
  if (request.method !== 'OPTIONS') return false
  response.writeHead(204, {
    'Access-Control-Allow-Methods': 'GET, POST, PUT, PATCH, DELETE',
    'Access-Control-Allow-Headers': allowed.join(', '),
    'Access-Control-Allow-Private-Network': 'true',
    'Access-Control-Max-Age': '600',
  })
  response.end()
  return true
}
