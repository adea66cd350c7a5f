import { reactive, readonly, type Ref, ref, shallowRef } from 'vue'
import type { SwipeVacancy, VacancyId } from '@shared/api'

export type SwipeDecision = 'like' | 'skip'

interface Dismissed {
  card: SwipeVacancy
  kind: SwipeDecision
}

interface SwipeUndoOptions {
  /** The deck, the current card first. */
  items: Ref<readonly SwipeVacancy[]>
  removeLikedEntry: (id: VacancyId) => void
  /** Takes back a like or a skip on the server. */
  unlike: (id: VacancyId) => Promise<unknown>
  /** Changes with every search: a card of an earlier one doesn't belong in the deck. */
  epoch: () => number
}

/** Takes back the last decision of the swipe feed, and only that one. */
export function createSwipeUndo({ items, removeLikedEntry, unlike, epoch }: SwipeUndoOptions) {
  const lastDismissed = shallowRef<Dismissed | null>(null)
  const undoing = ref(false)

  function remember(card: SwipeVacancy, kind: SwipeDecision): void {
    lastDismissed.value = { card, kind }
  }

  /** With `onlyLike`, a skip can still be taken back. */
  function forget(onlyLike = false): void {
    if (!onlyLike || lastDismissed.value?.kind === 'like') lastDismissed.value = null
  }

  /** Throws when the server doesn't answer. The decision is kept, for another attempt. */
  async function undo(): Promise<void> {
    const last = lastDismissed.value
    if (!last || undoing.value) return
    undoing.value = true
    const since = epoch()
    try {
      await unlike(last.card.id)
      if (last.kind === 'like') removeLikedEntry(last.card.id)
      if (epoch() === since) items.value = [last.card, ...items.value]
      if (lastDismissed.value === last) lastDismissed.value = null
    } finally {
      undoing.value = false
    }
  }

  return reactive({
    lastDismissed: readonly(lastDismissed),
    undoing: readonly(undoing),
    remember,
    forget,
    undo,
  })
}

export type SwipeUndo = ReturnType<typeof createSwipeUndo>
