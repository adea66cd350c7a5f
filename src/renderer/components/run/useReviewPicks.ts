import { reactive, ref, watch } from 'vue'
import { runStartError } from '@/lib/runMessages'
import { useRunStore } from '@/stores/run'
import { useToast } from '@shared/composables/useToast'

/** The vacancies of the review queue that the user has ticked. */
export function useReviewPicks() {
  const store = useRunStore()
  const toast = useToast()
  const picked = ref<ReadonlySet<string>>(new Set())

  // In a new queue, all vacancies are ticked. After leaving the page and coming back, none are.
  watch(
    () => store.review.items,
    (items) => (picked.value = new Set(items.map(({ vid }) => vid))),
  )

  function togglePick(vid: string): void {
    const next = new Set(picked.value)
    if (!next.delete(vid)) next.add(vid)
    picked.value = next
  }

  async function startApproved(): Promise<void> {
    const { items, platform } = store.review
    const ids = items.map(({ vid }) => vid).filter((vid) => picked.value.has(vid))
    if (ids.length === 0) return
    const result = await store.reviewStart(ids, store.boardLetters[platform])
    if (!result.ok) toast.error(runStartError(platform, result.error))
  }

  return reactive({ picked, togglePick, startApproved })
}
