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

/**
 * Returns a function for the end of a sign-out. A sidecar that hung while the window signed it out would go on applying
 * for the user who has left, so it is replaced by a new one, which has no token.
 */
export function createSignOutCheck(getInfo: GetInfo, http: typeof fetch, restart: () => void) {
  return async (): Promise<void> => {
    const info = getInfo()
    if (!info) return
    const response = await http(tokenAddress(info), {
      method: 'DELETE',
      headers: { 'X-Local-Token': info.token },
      // Short: whoever signs in right after that must not lose the new token.
      signal: AbortSignal.timeout(1000),
    }).catch(() => null)
    if (!response?.ok) restart()
  }
}

function tokenAddress({ port }: SidecarInfo): string {
  return `http://127.0.0.1:${port}/auth/token`
}
