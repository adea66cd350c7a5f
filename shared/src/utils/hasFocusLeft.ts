/** For `focusout` events: whether the focus has left the whole element that listens, not only one control in it. */
export function hasFocusLeft({ currentTarget, relatedTarget }: FocusEvent): boolean {
  // When the whole window loses the focus, the control keeps it.
  const focused = (relatedTarget as Element | null) ?? document.activeElement
  return !(currentTarget as Element).contains(focused)
}
