import { onScopeDispose, readonly, type Ref, ref, watch } from 'vue'

/**
 * Returns how many entries of a long list to render. The number grows with each frame, so that the window stays
 * responsive. Rendering `perFrame` of them should take less than a frame.
 */
export function useGradualCount(total: () => number, perFrame: number): Readonly<Ref<number>> {
  const count = ref(perFrame)
  let frame = 0

  function goOn() {
    cancelAnimationFrame(frame)
    if (count.value >= total()) return
    frame = requestAnimationFrame(() => {
      count.value += perFrame
      goOn()
    })
  }

  watch(
    total,
    (now) => {
      count.value = Math.max(perFrame, Math.min(count.value, now))
      goOn()
    },
    { immediate: true },
  )
  onScopeDispose(() => cancelAnimationFrame(frame))
  return readonly(count)
}
