import { computed, ref } from 'vue'

/**
 * For a field whose text something else can replace, such as the AI. The user's own text can be brought back until they
 * edit the new one.
 */
export function useReplacedText(get: () => string, set: (text: string) => void) {
  const replaced = ref<{ own: string; by: string } | null>(null)
  const restorable = computed(() => replaced.value !== null && replaced.value.by === get())

  /** `current` is the text that is replaced, if the field doesn't show it. */
  function replace(by: string, current = get()): void {
    // Of several texts in a row, the first one is the user's.
    const own = restorable.value && replaced.value ? replaced.value.own : current
    replaced.value = own.trim() && own !== by ? { own, by } : null
    set(by)
  }

  function restore(): void {
    if (replaced.value) set(replaced.value.own)
  }

  return { restorable, replace, restore }
}
