/** Scrolls an area until an element in it is visible. What is around the area stays where it is. */
export function revealWithin(area: HTMLElement, element: Element, margin = 0): void {
  const view = area.getBoundingClientRect()
  const { top, right, bottom, left } = element.getBoundingClientRect()
  area.scrollTop += hiddenPart(top, bottom, view.top + margin, view.bottom - margin)
  area.scrollLeft += hiddenPart(left, right, view.left + margin, view.right - margin)
}

function hiddenPart(start: number, end: number, from: number, to: number): number {
  return end > to ? end - to : Math.min(start - from, 0)
}
