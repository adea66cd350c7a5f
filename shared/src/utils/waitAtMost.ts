/** Resolves when `work` has settled, well or badly, but after `ms` at the latest. `work` itself goes on. */
export async function waitAtMost(ms: number, work: Promise<unknown>): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const timeout = new Promise((resolve) => (timer = setTimeout(resolve, ms)))
  await Promise.race([Promise.allSettled([work]), timeout])
  clearTimeout(timer)
}
