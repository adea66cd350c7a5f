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
