import { computed, onScopeDispose, reactive, readonly, ref, watch } from 'vue'
import type { SwipeDecision } from '@shared/lib/swipeUndo'

/** A shorter movement doesn't tell yet whether the finger swipes the card or scrolls the page. */
const AXIS_LOCK_PX = 10
/** From here on the card shows what letting go would mean … */
const BADGE_PX = 40
/** … and from here on it happens. */
const DECISION_PX = 80
const SCALE_MS = 150
const FLY_MS = 300

interface Options {
  /** A decision made by a button or a key. */
  asked: () => SwipeDecision | null
  /** The card begins to leave. */
  onDecided: (kind: SwipeDecision) => void
  /** It has left. */
  onAnimated: (kind: SwipeDecision) => void
}

/** How the card of the swipe feed follows a finger, and leaves once it is decided on. */
export function useCardFlight({ asked, onDecided, onAnimated }: Options) {
  const offset = ref(0)
  const decided = ref<SwipeDecision | null>(null)
  /** The sign of a decision that was made outside the card. */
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

  function onTouchStart({ touches: [finger] }: TouchEvent): void {
    if (decided.value || !finger) return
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
