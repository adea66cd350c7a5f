import { type AriaAttributes, computed, nextTick, useAttrs } from 'vue'

/** Attributes and listeners that a switch, check box or radio button passes on to its input. */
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
 * For a component whose root element surrounds its control. Bind `frame` to the root: it has the `class` and `style` that
 * the parent set. Bind `own` to the control: it has all other attributes and listeners. Needs `inheritAttrs: false`.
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
 * A `wheel` listener for inputs. The browser lets the wheel change a focused number field; without the focus, the page
 * scrolls instead.
 */
export function keepNumber({ currentTarget: input }: Event) {
  if (input instanceof HTMLInputElement && input.type === 'number') input.blur()
}

/**
 * Call it after emitting a change. A click has already changed the input, but the parent may refuse the change or wait
 * for the server: this sets the input back to the current value.
 */
export async function showWhatHolds(input: HTMLInputElement, holds: () => boolean) {
  await nextTick()
  input.checked = holds()
  if (input.type !== 'radio' || input.checked) return
  // The click has also deselected another radio button, which is still the current one.
  const others = document.querySelectorAll<HTMLInputElement>(`input[name="${CSS.escape(input.name)}"]`)
  for (const other of others) if (other.dataset.holds) other.checked = true
}
