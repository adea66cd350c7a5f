import { onScopeDispose, readonly, type Ref, ref, watch } from 'vue'

/** So many cards are drawn without anybody noticing that it takes time. */
const PER_FRAME = 30

/** How much of a list to draw: the first entries at once, the others frame by frame, so that the window never stops. */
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
