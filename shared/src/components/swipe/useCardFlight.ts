import { computed, onScopeDispose, reactive, readonly, ref, watch } from 'vue'
import type { SwipeDecision } from '@shared/lib/swipeUndo'

/** After that distance it is clear whether the finger moves the card sideways or scrolls the page. */
const AXIS_LOCK_PX = 10
/** From that distance on, the card shows which decision it will be … */
const BADGE_PX = 40
/** … and from that distance on, letting go makes the decision. */
const DECISION_PX = 80
const SCALE_MS = 150
const FLY_MS = 300

interface Options {
  /** The decision that the user has made with a button or a key; null if none. */
  asked: () => SwipeDecision | null
  /** The card begins to fly away. */
  onDecided: (kind: SwipeDecision) => void
  /** The card is out of sight. */
  onAnimated: (kind: SwipeDecision) => void
}

/** Moves a card with the user's finger, and lets it fly away when the user has liked or skipped it. */
export function useCardFlight({ asked, onDecided, onAnimated }: Options) {
  const offset = ref(0)
  const decided = ref<SwipeDecision | null>(null)
  /** The mark on the card that shows a decision made with a button or a key. */
  const stamp = ref<SwipeDecision | null>(null)
  let start: { x: number; y: number } | null = null
  let axis: 'x' | 'y' | null = null
  let scaleTimer: ReturnType<typeof setTimeout> | undefined
  let flyTimer: ReturnType<typeof setTimeout> | undefined

  function clearTimers(): void {
    clearTimeout(scaleTimer)
    clearTimeout(flyTimer)
  }
  onScopeDispose(clearTimers)

  function leave(kind: SwipeDecision): void {
    clearTimers()
    decided.value = kind
    onDecided(kind)
    flyTimer = setTimeout(() => onAnimated(kind), FLY_MS)
  }

  watch(asked, (kind) => {
    if (!kind || decided.value) return
    clearTimers()
    stamp.value = kind
    scaleTimer = setTimeout(() => leave(kind), SCALE_MS)
  })

  function onTouchStart({ touches }: TouchEvent): void {
    const [finger] = touches
    if (decided.value || !finger) return
    // Two fingers decide nothing until both are lifted.
    if (touches.length > 1) return letGo()
    start = { x: finger.clientX, y: finger.clientY }
    axis = null
  }

  function onTouchMove({ touches: [finger] }: TouchEvent): void {
    if (!start || !finger || decided.value) return
    const dx = finger.clientX - start.x
    const dy = finger.clientY - start.y
    if (!axis && Math.max(Math.abs(dx), Math.abs(dy)) < AXIS_LOCK_PX) return
    axis ??= Math.abs(dy) > Math.abs(dx) ? 'y' : 'x'
    if (axis === 'x') offset.value = dx
  }

  function letGo(): void {
    start = null
    axis = null
    if (!decided.value) offset.value = 0
  }

  function onTouchEnd(): void {
    const isFar = start && axis === 'x' && Math.abs(offset.value) > DECISION_PX
    if (isFar && !decided.value) leave(offset.value > 0 ? 'like' : 'skip')
    letGo()
  }

  return reactive({
    offset: readonly(offset),
    decided: readonly(decided),
    stamp: readonly(stamp),
    badge: computed<SwipeDecision | null>(() => {
      if (Math.abs(offset.value) <= BADGE_PX) return null
      return offset.value > 0 ? 'like' : 'skip'
    }),
    onTouchStart,
    onTouchMove,
    onTouchEnd,
    onTouchCancel: letGo,
  })
}
