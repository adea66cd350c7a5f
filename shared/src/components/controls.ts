import { type AriaAttributes, computed, nextTick, useAttrs } from 'vue'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'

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
 * A `beforeinput` listener for a field with a list. Each pasted line becomes an entry, with `separator` between them: by
 * itself the browser would put blanks in place of the line breaks. Entries that don't fit into the field are left out: the
 * browser would cut one in the middle, and "ан" excludes every "аналитик".
 */
export function pasteEntries(event: InputEvent, separator: string) {
  const { data, inputType } = event
  if (!data || !event.cancelable || inputType === 'insertText') return
  const input = event.target as HTMLInputElement
  const { value, selectionStart, selectionEnd, maxLength } = input
  const before = value.slice(0, selectionStart ?? 0)
  const after = value.slice(selectionEnd ?? 0)
  const room = maxLength < 0 ? Infinity : maxLength - before.length - after.length
  if (!/[\n\t]/.test(data.trim()) && data.length <= room) return
  const sign = separator.trim()
  const start = before.trim() && !before.trim().endsWith(sign) ? separator : ''
  const end = after.trim() && !after.trim().startsWith(sign) ? separator : ''
  const free = room - start.length - end.length
  let list = entriesOf(data).join(separator)
  event.preventDefault()
  if (list.length > free) {
    list = list.slice(0, Math.max(0, list.lastIndexOf(sign, free)))
    tellRest(maxLength)
  }
  if (list) insertText(input, start + list + end)
}

/** Inserts a text at the cursor. Ctrl+Z takes it back, but not what is typed before or after it. */
export function insertText(input: HTMLInputElement, text: string) {
  endUndoStep(input)
  document.execCommand('insertText', false, text)
  endUndoStep(input)
}

/** A `beforeinput` listener: the browser cuts a pasted text that doesn't fit into the field, and doesn't say so. */
export function tellCut({ data, inputType, target }: InputEvent) {
  if (!data || !inputType.startsWith('insertFrom')) return
  const { value, selectionStart, selectionEnd, maxLength } = target as HTMLInputElement | HTMLTextAreaElement
  if (maxLength < 0) return
  const kept = value.length - (selectionEnd ?? 0) + (selectionStart ?? 0)
  const lines = data.replaceAll('\r\n', '\n')
  // An `input` leaves out the line breaks at the end.
  const text = target instanceof HTMLInputElement ? lines.replace(/\n+$/, '') : lines
  if (kept + text.length > maxLength) tellRest(maxLength)
}

const tellRest = (limit: number) =>
  useToast().error(t('Поместилось не всё: здесь не больше {p0} символов.', { p0: limit }))

/** Moves the cursor away and back. */
function endUndoStep(input: HTMLInputElement) {
  const { value, selectionStart, selectionEnd } = input
  const away = selectionStart ? 0 : value.length
  input.setSelectionRange(away, away)
  input.setSelectionRange(selectionStart, selectionEnd)
}

/** Bullets, pictures and numbers of a list: "● Name", "1.Name", but not "1.5 Name" or "74.ru". */
const MARKS =
  /^\s*([•‣⁃∙⦁·*–—-]|[o§](?=\t)|[\p{Co}\u2190-\u21ff\u2300-\u27bf\u2b00-\u2bff\u{1f000}-\u{1faff}]+|(\d\u20e3)+|\d+[.)](?!\d|ru\b))\s*/gimu

/** The cells of a copied list or table, without marks and commas around them. */
const entriesOf = (text: string) =>
  text
    .replace(/[\p{Cf}\p{Variation_Selector}]/gu, '')
    .replace(MARKS, '')
    .split(/[\r\n\t;]/)
    .map((entry) => entry.replace(/^[\s,]+|[\s,]+$/g, ''))
    .filter(Boolean)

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
