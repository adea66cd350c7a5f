import { type Ref, watch } from 'vue'

/** When the user has decided about somebody, that person leaves the list, and the next one moves into their place. */

/** Whether this is the second click of a double click: it would decide about the next person, too. */
export const isSecondClick = ({ detail }: MouseEvent) => detail > 1

/** For `before-leave` of a list with transitions: somebody who is fading out takes neither clicks nor the focus. */
export function retire(person: Element): void {
  ;(person as HTMLElement).inert = true
  if (person.contains(document.activeElement)) (document.activeElement as HTMLElement).blur()
}

/**
 * Moves the focus from a person who leaves to the name of the next one, whose elements have the attribute `data-person`.
 * `useListFocus` would choose a button that decides: one more press of Enter, and it would have.
 */
export function usePersonFocus(list: Readonly<Ref<HTMLElement | null>>, people: () => unknown): void {
  let index = -1
  const shown = () => [...(list.value?.querySelectorAll('[data-person]:not([inert])') ?? [])]

  watch(people, () => {
    index = shown().findIndex((person) => person.contains(document.activeElement))
  })
  watch(
    people,
    () => {
      if (index < 0 || document.activeElement !== document.body) return
      const next = shown()[index] ?? shown().at(-1)
      next?.querySelector<HTMLElement>('a, button')?.focus({ preventScroll: true })
    },
    { flush: 'post' },
  )
}
