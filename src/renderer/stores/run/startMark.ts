import { state } from './runChannel'

let holder: object | null = null

/** Claims the one start that may be under way; gives its release, or null while another holds it. */
export function claimStarting(): (() => void) | null {
  if (state.starting) return null
  const token = (holder = {})
  state.starting = true
  return () => {
    // A reset has cleared the mark, and perhaps another start has claimed it since.
    if (holder !== token) return
    holder = null
    state.starting = false
  }
}

export function resetStartMark(): void {
  holder = null
}
