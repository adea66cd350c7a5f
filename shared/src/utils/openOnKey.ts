/**
 * For a `select` whose choice takes effect at once. While its list is closed, a letter would choose an option that
 * begins with it; this opens the list instead, in which the user then chooses with Enter.
 */
export function openOnKey(event: KeyboardEvent): void {
  const { key, target, ctrlKey, metaKey } = event
  if (!/^\S$/u.test(key) || ctrlKey || metaKey || !(target instanceof HTMLSelectElement)) return
  event.preventDefault()
  target.showPicker()
}
