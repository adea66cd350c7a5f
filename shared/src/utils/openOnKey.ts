/**
 * For a `select` whose choice takes effect at once. While it is closed, an arrow key or a letter would choose the next
 * option unseen; this opens the list instead, in which the user then chooses with Enter.
 */
export function openOnKey(event: KeyboardEvent): void {
  const { key, target, ctrlKey, metaKey } = event
  const chooses = key.length === 1 || /^(Arrow|Page|Home|End|Enter)/.test(key)
  if (!chooses || ctrlKey || metaKey || !(target instanceof HTMLSelectElement)) return
  event.preventDefault()
  target.showPicker()
}
