import { desktopBridge } from '@/lib/desktopBridge'
import { type SidecarAuthSession, SidecarClient, SidecarRequestError } from '@/lib/SidecarClient'
import { accountIdOf, authState, getAuthHeader, isAuthenticated, requireLogin, takeToken } from './authState'

interface AuthSync {
  client: SidecarClient
  /** The window's token and generation when the sync began. */
  expected: string
  generation: number
  /** Whether it may give the window's token to a sidecar that has none, or another account's. */
  restore: boolean
  outcome: Promise<void>
}

let activeAuthSync: AuthSync | null = null

/**
 * Brings the sidecar's token and the window's in step: a renewed one is taken over, a missing one is given back
 * (with `restore`) or needs a new sign-in. Fails only while nothing newer has replaced it.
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

/** Stores the renewed token through the host, and gives the one that the host holds then. */
async function storeRenewed(renewed: string, expected: string): Promise<string> {
  try {
    await desktopBridge().setToken(renewed, expected)
    return renewed
  } catch (error) {
    if (!String(error).includes('auth_session_changed')) throw error
    // The host is ahead of the window. Without its token the window would fail at every later sync as well.
    const held = await desktopBridge().getToken()
    if (held === null || held === expected || accountIdOf(held) !== accountIdOf(expected)) throw error
    return held
  }
}

/**
 * The sync at start-up, waited for only so long. It goes on in the background, and once more when the host
 * reports a sidecar that was still starting.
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

  let timer: ReturnType<typeof setTimeout> | undefined
  const timeout = new Promise<void>((resolve) => {
    timer = setTimeout(resolve, timeoutMs)
  })
  await Promise.race([recover(), timeout])
  clearTimeout(timer)
}

/**
 * What a 401 of the service leads to: perhaps the window only missed a renewal that the sidecar made; if not, a
 * new sign-in. `authorization` is the header that the refused call carried.
 */
export async function handleUnauthorized(_detail?: string, authorization?: string): Promise<void> {
  const { token: expected, generation } = authState
  if (expected === null) return
  // A late answer to an older token says nothing about the present one.
  const sentNow = [undefined, `Bearer ${expected}`, getAuthHeader()]
  if (!sentNow.includes(authorization)) return
  try {
    await syncSidecarAuth(new SidecarClient(await desktopBridge().getSidecar()))
  } catch {
    // Without the sidecar there is no newer token to take.
  }
  requireLogin(expected, generation)
}
