/** Returns undefined instead of throwing. For web storage, which may be full or blocked. */
export function quietly<T>(access: () => T): T | undefined {
  try {
    return access()
  } catch {
    return undefined
  }
}
