let epoch = 0

/** Overtakes everything that waits: a reconnection or another user makes its results worthless. */
export function raiseStoreEpoch(): void {
  epoch++
}

/** Gives the question whether what the caller began now still counts. Ask it after every wait. */
export function beginInEpoch(): () => boolean {
  const began = epoch
  return () => epoch === began
}
