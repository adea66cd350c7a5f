/** Asks whether unsaved work may be left; answers at once when there is none. */
type Ask = () => boolean | Promise<boolean>

const questions = new Set<Ask>()
let granted = false

/** The open page's question joins as long as the page lives. */
export function registerLeaveQuestion(ask: Ask): () => void {
  questions.add(ask)
  return () => questions.delete(ask)
}

/** Whether the open page lets the user go. What it asks is the same question as before a navigation. */
export async function askToLeave(): Promise<boolean> {
  for (const ask of [...questions]) if (!(await ask())) return false
  return true
}

/** While `go` runs, navigations pass without a question: it has been answered already. */
export async function leaveWithoutQuestion(go: () => Promise<unknown>): Promise<void> {
  granted = true
  try {
    await go()
  } finally {
    granted = false
  }
}

/** True while navigations should pass unasked. */
export const isLeaveGranted = () => granted
