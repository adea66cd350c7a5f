/** Returns true when the open draft is saved and the page may be left. */
type WritingLeaveGuard = () => Promise<boolean>

let held: WritingLeaveGuard | null = null

/** Called by the writing studio while it is open. Returns a function that ends the registration. */
export function registerWritingLeaveGuard(guard: WritingLeaveGuard): () => void {
  held = guard
  return () => {
    if (held === guard) held = null
  }
}

/** Call it before signing out. Returns false when the user has to stay. */
export async function prepareWritingLogout(): Promise<boolean> {
  return held ? held() : true
}

/** Call it before restarting into an update. */
export const prepareWritingAppExit = prepareWritingLogout
