import { type AriaAttributes, computed, nextTick, useAttrs } from 'vue'

/** What a caller may set on the mark of a switch, check box or radio button besides its props. */
export interface MarkAttributes extends AriaAttributes {
  id?: string
  name?: string
  title?: string
  required?: boolean
  onFocus?: (event: FocusEvent) => void
  onBlur?: (event: FocusEvent) => void
  onClick?: (event: MouseEvent) => void
}

/** The same for a number field. */
export interface NumberAttributes extends MarkAttributes {
  placeholder?: string
  autocomplete?: string
  onInput?: (event: Event) => void
  onChange?: (event: Event) => void
  onKeydown?: (event: KeyboardEvent) => void
}

/**
 * For a component whose control sits inside a frame: class and style belong to the frame, every other attribute
 * and listener that the caller sets belongs to the control itself. Needs `inheritAttrs: false`.
 */
export function useControlAttrs() {
  const attrs = useAttrs()
  const frame = computed(() => ({
    class: attrs.class,
    style: attrs.style as string | undefined,
    controlId: attrs.id as string | undefined,
    describedBy: attrs['aria-describedby'] as string | undefined,
  }))
  const own = computed(() =>
    Object.fromEntries(Object.entries(attrs).filter(([name]) => name !== 'class' && name !== 'style')),
  )
  return { frame, own }
}

/**
 * For `wheel` on an input. The wheel changes a number field that has the focus; without the focus, the page scrolls and
 * the number stays.
 */
export function keepNumber({ currentTarget: input }: Event) {
  if (input instanceof HTMLInputElement && input.type === 'number') input.blur()
}

/**
 * A check mark shows what holds, not what was pressed: its owner may refuse the change, or wait for an answer
 * before taking it over.
 */
export async function showWhatHolds(input: HTMLInputElement, holds: () => boolean) {
  await nextTick()
  input.checked = holds()
  if (input.type !== 'radio' || input.checked) return
  // Pressing one radio button took the mark from another, which still holds.
  const others = document.querySelectorAll<HTMLInputElement>(`input[name="${CSS.escape(input.name)}"]`)
  for (const other of others) if (other.dataset.holds) other.checked = true
}
