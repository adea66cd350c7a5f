/**
 * Drops the second click of a double click: by then another button may stand under the pointer. For places whose
 * buttons change when they are clicked: `@click.capture="dropSecondClick"`.
 */
export function dropSecondClick(event: MouseEvent): void {
  if (event.detail > 1) {
    event.preventDefault()
    event.stopPropagation()
  }
}

/**
 * The same for a layer that closes when something in it is clicked: by the second click the pointer is over the page. It
 * concerns only the next click.
 */
export function dropSecondClickBelow(): void {
  window.addEventListener('click', dropSecondClick, { capture: true, once: true })
}
