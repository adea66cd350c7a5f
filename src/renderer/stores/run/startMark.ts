import { state } from './runChannel'

let holder: object | null = null

/** Marks a start as in progress. Returns a function that ends that, or null when another start is in progress. */
export function claimStarting(): (() => void) | null {
  if (state.starting) return null
  const token = (holder = {})
  state.starting = true
  return () => {
    // After a sign-out, the mark may belong to another start.
    if (holder !== token) return
    holder = null
    state.starting = false
  }
}

export function resetStartMark(): void {
  holder = null
}
