/** For work with web storage, which may be full or closed to the page: nobody fails for that, and it gives nothing. */
export function quietly<T>(access: () => T): T | undefined {
  try {
    return access()
  } catch {
    return undefined
  }
}
