/**
 * For `before-leave` of a list with transitions. Somebody about whom the user has decided fades out, and takes neither
 * clicks nor the focus meanwhile.
 */
export function retire(person: Element): void {
  ;(person as HTMLElement).inert = true
  if (person.contains(document.activeElement)) (document.activeElement as HTMLElement).blur()
}
