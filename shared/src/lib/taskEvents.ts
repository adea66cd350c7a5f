export interface TaskEvent {
  id: number
  text: string
}

/** Puts a message on top of a list that keeps at most `limit`. A blank or repeated message returns the list unchanged. */
export function appendEvent(
  events: readonly TaskEvent[],
  text: string | null | undefined,
  limit: number,
): readonly TaskEvent[] {
  const message = text?.trim()
  const [newest] = events
  if (!message || message === newest?.text) return events
  return [{ id: (newest?.id ?? 0) + 1, text: message }, ...events].slice(0, limit)
}
