import { desktopBridge } from '@/lib/desktopBridge'
import { type SidecarAuthSession, SidecarClient, SidecarRequestError } from '@/lib/SidecarClient'
import { waitAtMost } from '@shared/utils/waitAtMost'
import { accountIdOf, authState, getAuthHeader, isAuthenticated, requireLogin, takeToken } from './authState'

interface AuthSync {
  client: SidecarClient
  /** The window's token and generation when the sync started. */
  expected: string
  generation: number
  /** Sends the window's token to a sidecar that has none, or another user's. */
  restore: boolean
  outcome: Promise<void>
}

let activeAuthSync: AuthSync | null = null

/**
 * Synchronises the window's token with the sidecar's. A token that the sidecar has renewed is adopted. When the sidecar
 * has none, it gets the window's (with `restore`), or the session ends. Rejects when it fails, unless the session has
 * changed meanwhile.
 */
export function syncSidecarAuth(client: SidecarClient, restore = false): Promise<void> {
  const { token: expected, generation, requiresLogin } = authState
  if (expected === null || requiresLogin) return Promise.resolve()
  if (activeAuthSync && isCurrentAuthSync(activeAuthSync) && activeAuthSync.client.sameConnection(client)) {
    activeAuthSync.restore ||= restore
    return activeAuthSync.outcome
  }
  const sync: AuthSync = { client, expected, generation, restore, outcome: Promise.resolve() }
  activeAuthSync = sync
  sync.outcome = run(sync)
  return sync.outcome
}

async function run(sync: AuthSync): Promise<void> {
  try {
    await syncSidecarAuthOnce(sync)
  } catch (error) {
    if (isCurrentAuthSync(sync)) throw error
  } finally {
    if (activeAuthSync === sync) activeAuthSync = null
  }
}

function isCurrentAuthSync(sync: AuthSync): boolean {
  return (
    activeAuthSync === sync && authState.generation === sync.generation && authState.token === sync.expected
  )
}

async function syncSidecarAuthOnce(sync: AuthSync): Promise<void> {
  const { client, expected, generation } = sync
  const owner = accountIdOf(expected)
  const isOwners = ({ user_id: id }: SidecarAuthSession) => String(id) === owner

  let session = await client.authSession()
  if (!isCurrentAuthSync(sync)) return

  if (sync.restore && !(session.has_token && isOwners(session))) {
    try {
      await client.setAuthToken(expected)
    } catch (error) {
      if (error instanceof SidecarRequestError && error.status === 401) requireLogin(expected, generation)
      throw error
    }
    if (!isCurrentAuthSync(sync)) return
    session = await client.authSession()
    if (!isCurrentAuthSync(sync)) return
  }

  if (session.has_token === false) return requireLogin(expected, generation)
  if (!session.jwt || !isOwners(session) || session.jwt === expected) return

  const renewed = await storeRenewed(session.jwt, expected)
  if (!isCurrentAuthSync(sync)) return
  takeToken(renewed)
  authState.generation++
}

/** Has the host store the renewed token. Returns the token that the host has afterwards. */
async function storeRenewed(renewed: string, expected: string): Promise<string> {
  try {
    await desktopBridge().setToken(renewed, expected)
    return renewed
  } catch (error) {
    if (!String(error).includes('auth_session_changed')) throw error
    // The host has a newer token than the window. Every later sync would fail the same way until the window adopts it.
    const held = await desktopBridge().getToken()
    if (held === null || held === expected || accountIdOf(held) !== accountIdOf(expected)) throw error
    return held
  }
}

/**
 * The sync at start-up. Resolves after `timeoutMs` at the latest; the sync then goes on in the background, and is
 * repeated when the host reports that the sidecar has started. `onRecovered` is called once the user is signed in.
 */
export async function restoreAuthOnStartup(onRecovered: () => void, timeoutMs = 1500): Promise<void> {
  if (authState.token === null) return
  let recovered = false
  const recover = async () => {
    try {
      const client = new SidecarClient(await desktopBridge().getSidecar())
      await syncSidecarAuth(client, true)
    } catch {
      return
    }
    if (recovered) return
    recovered = true
    stopListening?.()
    if (isAuthenticated()) onRecovered()
  }
  const stopListening = window.desktop?.onSidecarEvent(({ state }) => {
    if (state === 'ready') void recover()
  })
  await waitAtMost(timeoutMs, recover())
}

/**
 * Handles a 401 of the service. The sidecar may have renewed the token without the window knowing; otherwise the session
 * ends. `authorization` is the header of the refused request.
 */
export async function handleUnauthorized(_detail?: string, authorization?: string): Promise<void> {
  const { token: expected, generation } = authState
  if (expected === null) return
  // The request may have been sent with an older token.
  const sentNow = [undefined, `Bearer ${expected}`, getAuthHeader()]
  if (!sentNow.includes(authorization)) return
  try {
    await syncSidecarAuth(new SidecarClient(await desktopBridge().getSidecar()))
  } catch {
    // Without the sidecar there is no newer token.
  }
  requireLogin(expected, generation)
}
