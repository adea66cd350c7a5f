import { desktopBridge } from '@/lib/desktopBridge'
import { isTasksUnfinished, SidecarClient } from '@/lib/SidecarClient'
import { forgetDrafts } from '@shared/lib/keptDrafts'
import { correctClock, logout as resetSession, purgeUserStorage, serverLogout } from '@shared/lib/session'
import { authState, takeToken } from './authState'

let forgetUser: () => void = () => {}

/** Sets the function that drops the user's data at a sign-out. It must be synchronous. */
export function setSignOutReset(reset: () => void): void {
  forgetUser = reset
}

/** Loads the token that the host has stored. `isNew` means that the user has just signed in. */
export async function initAuth({ isNew = false } = {}): Promise<void> {
  const generation = ++authState.generation
  const token = await desktopBridge().getToken()
  if (authState.generation !== generation) return
  if (isNew) correctClock(token)
  takeToken(token)
}

/** Has the host verify and store the token of a new sign-in. */
export async function setToken(jwt: string): Promise<void> {
  const generation = ++authState.generation
  await desktopBridge().setToken(jwt)
  if (authState.generation !== generation) return
  correctClock(jwt)
  takeToken(jwt)
}

/** Signs the user out. Fails with 409 "tasks_unfinished", and changes nothing, while the sidecar has unfinished tasks. */
export async function logout(): Promise<void> {
  authState.generation++
  await clearSidecarToken()
  // Needs the token, which is dropped below.
  serverLogout()
  purgeUserStorage()
  takeToken(null)
  forgetUser()
  resetSession()
  // The open page has just taken it for an expired session.
  forgetDrafts()
  await desktopBridge().clearToken()
}

async function clearSidecarToken(): Promise<void> {
  try {
    await new SidecarClient(await desktopBridge().getSidecar()).clearAuthToken()
  } catch (error) {
    if (isTasksUnfinished(error)) throw error
    // The user is signed out also when the sidecar doesn't answer.
  }
}
