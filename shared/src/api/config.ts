/**
 * Handles a 401 answer; `detail` is the server's text for the user, empty when there was none. `authorization` is
 * what the refused call had sent: by the time of its answer the session may have another token.
 */
export type UnauthorizedHandler = (detail: string, authorization: string) => unknown

/** The name under which this window's calls are known to the service. */
export const CLIENT_PLATFORM = 'desktop'

const client = { base: '/api', version: '', build: '' }
let readAuthHeader: () => string = () => ''
let unauthorizedHandler: UnauthorizedHandler | undefined

export function setApiBase(origin: string): void {
  client.base = `${origin.replace(/\/$/, '')}/api`
}

export function apiBase(): string {
  return client.base
}

/** The base of the public vacancy index, read with `fetchJson`. */
export function parserBase(): string {
  return client.base.replace(/\/api$/, '/parser-api')
}

export function setAuthHeaderProvider(getAuth: () => string): void {
  readAuthHeader = getAuth
}

/** The whole `Authorization` value, or empty text while nobody is signed in. */
export function authHeader(): string {
  return readAuthHeader()
}

export function setClientVersion(version?: string, build?: string): void {
  client.version = version?.trim() ?? ''
  client.build = build?.trim() ?? ''
}

export function clientBuild(): string {
  return client.build
}

/** The headers by which the service knows this client. */
export function clientHeaders(): Record<string, string> {
  return {
    'X-Client-Platform': CLIENT_PLATFORM,
    ...(client.version && { 'X-Client-Version': client.version }),
    ...(client.build && { 'X-Client-Build': client.build }),
  }
}

export function setUnauthorizedHandler(handler: UnauthorizedHandler): void {
  unauthorizedHandler = handler
}

/** Hands a 401 to the signed-in session, without waiting for it, and gives the error of the refused call. */
export function handle401(detail: string, authorization: string): Error {
  void unauthorizedHandler?.(detail, authorization)
  return new Error(detail || 'Сессия истекла')
}

/** Shared pages choose their desktop wording and routes by it. */
export function isDesktopApp(): boolean {
  return window.desktop !== undefined
}
