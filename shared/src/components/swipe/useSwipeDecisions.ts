import { computed, onBeforeUnmount, onMounted, reactive, ref, toRef, watch } from 'vue'
import { api, type SwipeVacancy, type VacancyId } from '@shared/api'
import { hasActiveDialog } from '@shared/composables/useFocusTrap'
import { useIsDesktop } from '@shared/composables/useIsDesktop'
import { useLatest } from '@shared/composables/useLatest'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { isAnswerLost } from '@shared/lib/isAnswerLost'
import { createSwipeUndo, type SwipeDecision } from '@shared/lib/swipeUndo'
import type { LikedVacancies } from './useLikedVacancies'
import type { MessageLine } from './useMessageLine'
import type { SwipeSearch } from './useSwipeSearch'

/** In these elements the arrow keys have a use of their own. */
const TAKES_ARROWS =
  'input, textarea, select, [contenteditable]:not([contenteditable="false"]), [role="dialog"], [aria-modal="true"]'

/** Nobody reacts to a card sooner than that after it has become visible: the press was meant for another one. */
const SEEN_MS = 200

/** Likes and skips vacancies and takes that back, for buttons, arrow keys and swipes. */
export function useSwipeDecisions(line: MessageLine, search: SwipeSearch, liked: LikedVacancies) {
  const isDesktop = useIsDesktop()
  const isShown = useLatest().capture()
  /** The user has made this decision about the current card, which is about to fly away or already does. */
  const pendingDecision = ref<SwipeDecision | null>(null)
  /** The card that is flying away. It uncovers the next one. */
  const leaving = ref<VacancyId | null>(null)
  let visibleSince = -Infinity
  const unconfirmedLikes = reactive(new Set<VacancyId>())
  /** A like could not be saved, and its card was put back. The error message on the page is about this card. */
  let cameBack: VacancyId | null = null
  const skips = new Map<VacancyId, Promise<unknown>>()

  const undo = createSwipeUndo({
    items: toRef(search, 'items'),
    removeLikedEntry: (id) => liked.drop([id]),
    async unlike(id) {
      // Wait for the skip to arrive: if the server got it after this request, the vacancy would stay skipped.
      await skips.get(id)
      const takeBack = () => api.unlikeVacancy(id)
      // The answer may have been lost. Repeating the request does no harm.
      await takeBack().catch((failure) => {
        if (!isAnswerLost(failure)) throw failure
        return takeBack()
      })
    },
    epoch: () => search.searchGeneration,
  })
  const undoWaitsForLike = computed(() => {
    const last = undo.lastDismissed
    return last?.kind === 'like' && unconfirmedLikes.has(last.card.id)
  })

  watch(
    () => search.searchGeneration,
    (_now, before) => {
      finishDecision(before)
      undo.forget()
    },
    { flush: 'sync' },
  )
  onBeforeUnmount(() => finishDecision(search.searchGeneration))
  watch(
    () => search.currentCard?.id,
    () => {
      pendingDecision.value = null
      leaving.value = null
    },
    { flush: 'sync' },
  )
  watch(
    () => search.items.find(({ id }) => id !== leaving.value)?.id,
    (_card, before) => {
      // The first card of a search brings the buttons with it: no press can have been meant for another card.
      const hadButtons = before !== undefined || search.paginationState === 'loading'
      visibleSince = hadButtons ? performance.now() : -Infinity
    },
    { flush: 'sync' },
  )

  /** Whether a press now is meant for the card that the user sees. */
  function canDecide(): boolean {
    const isNextCovered = pendingDecision.value !== null && leaving.value === null
    const isSeen = performance.now() - visibleSince >= SEEN_MS
    return search.currentCard !== undefined && !isNextCovered && isSeen && !undo.undoing
  }

  function decide(kind: SwipeDecision): void {
    if (!canDecide()) return
    const { currentCard: card } = search
    // The user is quicker than the flight of the last card.
    if (card && pendingDecision.value) onAnimated(card, pendingDecision.value)
    if (search.currentCard) pendingDecision.value = kind
  }
  const onLike = () => decide('like')
  const onSkip = () => decide('skip')

  /** Sends the current decision at once, because the page or the cards disappear before the card has flown away. */
  function finishDecision(generation: number): void {
    const { currentCard: card } = search
    if (card && pendingDecision.value) send(card, pendingDecision.value, generation)
    pendingDecision.value = null
  }

  /** Handles the beginning of a card's flight. */
  function onDecided(card: SwipeVacancy, kind: SwipeDecision): void {
    pendingDecision.value = kind
    leaving.value = card.id
  }

  /**
   * Handles the end of a card's flight. The card is removed by its id, because an undo may have put another one first.
   */
  function onAnimated(card: SwipeVacancy, kind: SwipeDecision): void {
    pendingDecision.value = null
    search.drop(card.id)
    undo.remember(card, kind)
    if (card.id === cameBack) {
      cameBack = null
      line.clear()
    }
    send(card, kind, search.searchGeneration)
  }

  function send(card: SwipeVacancy, kind: SwipeDecision, generation: number): void {
    if (kind === 'like') {
      void sendLike(card, generation)
      return
    }
    const sent = api
      .skipVacancy(card.id)
      .catch(() => {})
      .finally(() => skips.delete(card.id))
    skips.set(card.id, sent)
  }

  async function sendLike(card: SwipeVacancy, generation: number): Promise<void> {
    unconfirmedLikes.add(card.id)
    try {
      await liked.like(card)
    } catch (failure) {
      const fallback = t('Не удалось добавить в избранное')
      if (!isShown()) return void useToast().error(fallback)
      line.fail(failure, fallback)
      if (generation !== search.searchGeneration) return
      if (undo.lastDismissed?.card.id === card.id) undo.forget()
      cameBack = card.id
      // Put it below a card that is flying away, whose decision is already made.
      search.items = search.items.toSpliced(pendingDecision.value ? 1 : 0, 0, card)
    } finally {
      unconfirmedLikes.delete(card.id)
    }
  }

  async function onUndo(): Promise<void> {
    if (!undo.lastDismissed || pendingDecision.value || undo.undoing || undoWaitsForLike.value) return
    line.clear()
    try {
      await undo.undo()
    } catch (failure) {
      line.fail(failure, t('Не удалось вернуть вакансию'))
    }
  }

  function onSwipeKey(event: KeyboardEvent): void {
    const isPlain = !event.repeat && !event.altKey && !event.metaKey && !event.ctrlKey && !event.shiftKey
    if (!isDesktop.value || hasActiveDialog.value || event.defaultPrevented || !isPlain) return
    if (!canDecide()) return
    if (document.activeElement?.closest(TAKES_ARROWS)) return
    if (event.key !== 'ArrowLeft' && event.key !== 'ArrowRight') return
    event.preventDefault()
    decide(event.key === 'ArrowLeft' ? 'skip' : 'like')
  }
  onMounted(() => window.addEventListener('keydown', onSwipeKey))
  onBeforeUnmount(() => window.removeEventListener('keydown', onSwipeKey))

  return reactive({
    isDesktop,
    pendingDecision,
    undo,
    /** Whether the last like or skip can be undone now. */
    canUndo: computed(() => Boolean(undo.lastDismissed) && !undo.undoing && !undoWaitsForLike.value),
    onLike,
    onSkip,
    onDecided,
    onAnimated,
    onUndo,
  })
}
