/** Whether a failure only says that somebody gave the operation up. */
export function isCancellation(error: unknown): boolean {
  if (typeof error !== 'object' || error === null) return false
  return ('name' in error && error.name === 'AbortError') || ('aborted' in error && error.aborted === true)
}
