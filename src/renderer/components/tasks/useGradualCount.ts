import { onScopeDispose, readonly, type Ref, ref, watch } from 'vue'

/** Rendering this many cards takes less than a frame. */
const PER_FRAME = 30

/**
 * Returns how many entries of a long list to render. The number grows with each frame, so that the window stays
 * responsive.
 */
export function useGradualCount(total: () => number): Readonly<Ref<number>> {
  const count = ref(PER_FRAME)
  let frame = 0

  function goOn() {
    cancelAnimationFrame(frame)
    if (count.value >= total()) return
    frame = requestAnimationFrame(() => {
      count.value += PER_FRAME
      goOn()
    })
  }

  watch(
    total,
    (now) => {
      count.value = Math.max(PER_FRAME, Math.min(count.value, now))
      goOn()
    },
    { immediate: true },
  )
  onScopeDispose(() => cancelAnimationFrame(frame))
  return readonly(count)
}
