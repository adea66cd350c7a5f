/** Whether an error only means that the operation was cancelled. */
export function isCancellation(error: unknown): boolean {
  if (typeof error !== 'object' || error === null) return false
  return ('name' in error && error.name === 'AbortError') || ('aborted' in error && error.aborted === true)
}
