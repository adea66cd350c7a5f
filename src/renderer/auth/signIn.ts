import { desktopBridge } from '@/lib/desktopBridge'
import { isTasksUnfinished, SidecarClient } from '@/lib/SidecarClient'
import {
  logout as resetSession,
  purgeUserStorage,
  rememberServerClock,
  serverLogout,
} from '@shared/lib/session'
import { authState, takeToken } from './authState'

let forgetUser: () => void = () => {}

/** Names what drops the former user's data at a sign-out; it must not wait for anything. */
export function setSignOutReset(reset: () => void): void {
  forgetUser = reset
}

/** Takes over the token that the host has stored. */
export async function initAuth({ freshLogin = false } = {}): Promise<void> {
  const generation = ++authState.generation
  const token = await desktopBridge().getToken()
  if (authState.generation !== generation) return
  // Only a token just issued tells the server's time.
  if (freshLogin && token) rememberServerClock(token)
  takeToken(token)
}

/** Stores the token of a new sign-in, after the host has verified it. */
export async function setToken(jwt: string): Promise<void> {
  const generation = ++authState.generation
  rememberServerClock(jwt)
  await desktopBridge().setToken(jwt)
  if (authState.generation === generation) takeToken(jwt)
}

/** Fails with 409 "tasks_unfinished", and changes nothing, while the sidecar has unfinished tasks. */
export async function logout(): Promise<void> {
  authState.generation++
  await clearSidecarToken()
  // The revocation takes the token from the window, so it goes first.
  serverLogout()
  purgeUserStorage()
  takeToken(null)
  forgetUser()
  resetSession()
  await desktopBridge().clearToken()
}

async function clearSidecarToken(): Promise<void> {
  try {
    await new SidecarClient(await desktopBridge().getSidecar()).clearAuthToken()
  } catch (error) {
    if (isTasksUnfinished(error)) throw error
    // A sidecar that is out of reach must not keep the user signed in.
  }
}
