import type { SidecarInfo } from '../bridge/channels'

type GetInfo = () => SidecarInfo | null

/** How long a sidecar that hangs can delay a sign-in. */
const TIMEOUT_MS = 5000

/**
 * Returns a function that signs the running sidecar in with a token. It also resolves when the sidecar hangs: the window
 * sends the token again once it has a connection.
 */
export function createSidecarTokenPush(getInfo: GetInfo, http: typeof fetch) {
  return async (jwt: string): Promise<void> => {
    const info = getInfo()
    if (!info) throw new Error('sidecar_unavailable')
    const response = await http(tokenAddress(info), {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', 'X-Local-Token': info.token },
      body: JSON.stringify({ jwt }),
      signal: AbortSignal.timeout(TIMEOUT_MS),
    }).catch((error: unknown) => {
      if (error instanceof Error && error.name === 'TimeoutError') return null
      throw error
    })
    if (response && !response.ok) {
      throw new Error(`sidecar ${response.status}: ${await response.text().catch(() => '')}`)
    }
  }
}

/** Returns a function that signs the sidecar out. It does nothing if no sidecar is running. */
export function createSidecarTokenClear(getInfo: GetInfo, http: typeof fetch) {
  return async (): Promise<void> => {
    const info = getInfo()
    if (!info) return
    await http(tokenAddress(info), {
      method: 'DELETE',
      headers: { 'X-Local-Token': info.token },
      signal: AbortSignal.timeout(TIMEOUT_MS),
    })
  }
}

interface SignOutCheck {
  getInfo: GetInfo
  http: typeof fetch
  isSignedIn: () => Promise<boolean>
  /** Replaces the sidecar by a new one, which has no token. */
  restart: () => void
}

/**
 * Returns a function for the end of a sign-out. A sidecar that hung while the window signed it out would go on applying
 * for the user who has left as soon as it responds again.
 */
export function createSignOutCheck({ getInfo, http, isSignedIn, restart }: SignOutCheck) {
  return async (): Promise<void> => {
    const info = getInfo()
    if (!info) return
    const headers = { 'X-Local-Token': info.token }
    try {
      // Waits until the sidecar responds, or is replaced by the health checks.
      await http(`http://127.0.0.1:${info.port}/health`, { headers })
      if (await isSignedIn()) return
      const { ok, status } = await http(tokenAddress(info), { method: 'DELETE', headers })
      // It refuses while it has unfinished tasks. With 404 it has no token any more.
      if (!ok && status !== 404) restart()
    } catch {
      // It has ended, and the token with it.
    }
  }
}

function tokenAddress({ port }: SidecarInfo): string {
  return `http://127.0.0.1:${port}/auth/token`
}
