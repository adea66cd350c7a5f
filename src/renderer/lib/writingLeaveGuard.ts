/** Answers whether the open draft is safe, so that leaving may go on. */
export type WritingLeaveGuard = () => Promise<boolean>

let held: WritingLeaveGuard | null = null

/** The writing studio registers itself while it is open. */
export function registerWritingLeaveGuard(guard: WritingLeaveGuard): () => void {
  held = guard
  return () => {
    if (held === guard) held = null
  }
}

/** Asked before the user signs out. */
export async function prepareWritingLogout(): Promise<boolean> {
  return held ? held() : true
}

/** Asked before the application restarts into an update. */
export const prepareWritingAppExit = prepareWritingLogout
