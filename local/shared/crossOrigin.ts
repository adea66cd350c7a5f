import type { IncomingMessage, ServerResponse } from 'node:http'

/** The window's page comes from files, so its origin is "null"; a development server has a loopback address. */
const MAY_READ = /^(null|http:\/\/(127\.0\.0\.1|localhost)(:\d+)?)$/

interface CrossOriginOptions {
  /** The headers that a page may send. */
  allowed: string[]
  /** The headers of an answer that a page may read, beside the usual ones. */
  exposed?: string[]
}

/** Lets the window's page read the answers; true when the request was only the question whether it may. */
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
