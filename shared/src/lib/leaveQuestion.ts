/** Returns whether the user may leave the page, after asking them if something is unsaved. */
type Ask = () => boolean | Promise<boolean>

const questions = new Set<Ask>()
let granted = false

/** Registers the question of an open page. Returns the function that removes it. */
export function registerLeaveQuestion(ask: Ask): () => void {
  questions.add(ask)
  return () => questions.delete(ask)
}

/** Asks the same questions as before a navigation. Returns true when the user may leave. */
export async function askToLeave(): Promise<boolean> {
  for (const ask of [...questions]) if (!(await ask())) return false
  return true
}

/** Navigates without asking about unsaved work, because the user has already answered. */
export async function leaveWithoutQuestion(go: () => Promise<unknown>): Promise<void> {
  granted = true
  try {
    await go()
  } finally {
    granted = false
  }
}

/** True while `leaveWithoutQuestion` runs. */
export const isLeaveGranted = () => granted
