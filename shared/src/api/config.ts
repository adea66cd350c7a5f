/**
 * Handles a 401 answer. `detail` is the server's text for the user, or empty. `authorization` is the header of the
 * refused request: the session may have a new token by now.
 */
export type UnauthorizedHandler = (detail: string, authorization: string) => unknown

/** Tells the service that requests come from the desktop application. */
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

/** The address of a page on the service's public website. */
export function siteUrl(path: string): string {
  return new URL(path, new URL(client.base, location.href)).href
}

/** The base of the public vacancy index, read with `fetchJson`. */
export function parserBase(): string {
  return client.base.replace(/\/api$/, '/parser-api')
}

export function setAuthHeaderProvider(getAuth: () => string): void {
  readAuthHeader = getAuth
}

/** The value of the `Authorization` header; empty while the user is signed out. */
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

/** Headers with this client's platform, version and build. */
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

/** Calls the handler for 401 answers without awaiting it. Returns the error to throw. */
export function handle401(detail: string, authorization: string): Error {
  void unauthorizedHandler?.(detail, authorization)
  return new Error(detail || 'Сессия истекла')
}

/** For shared pages whose texts or links differ on the desktop. */
export function isDesktopApp(): boolean {
  return window.desktop !== undefined
}
