const tasks: (() => unknown)[] = []

/** Runs heavy tasks one per frame, in the order in which they come. */
export function inTurn(task: () => unknown): void {
  if (tasks.push(task) === 1) requestAnimationFrame(runNext)
}

function runNext(): void {
  tasks[0]?.()
  tasks.shift()
  if (tasks.length) requestAnimationFrame(runNext)
}
