import { onBeforeUnmount, type Ref } from 'vue'

const heights = new Map<string, number>()

/**
 * For a part of the page whose height depends on what it loads: gives its place the height that it had on the last visit,
 * and `guess` on the first one, so that what is below doesn't move under the pointer. Bind the returned value to the
 * `min-height` of the place; `content` is the element in it.
 */
export function useLastHeight(
  name: string,
  content: Readonly<Ref<HTMLElement | null>>,
  guess: string,
): string {
  const last = heights.get(name)
  onBeforeUnmount(() => {
    // An element that has nothing to show has no height. Without one, the content has not loaded yet.
    if (content.value) heights.set(name, content.value.offsetHeight || 0)
  })
  return last === undefined ? guess : `${last}px`
}
