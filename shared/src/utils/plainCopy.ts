/** A copy of plain JSON data, without the reactive wrapping that it may stand behind; later edits don't reach it. */
export function plainCopy<T>(value: T): T {
  return JSON.parse(JSON.stringify(value)) as T
}
