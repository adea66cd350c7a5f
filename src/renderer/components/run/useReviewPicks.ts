import { reactive, ref, watch } from 'vue'
import { runStartError } from '@/lib/runMessages'
import { useRunStore } from '@/stores/run'
import { useToast } from '@shared/composables/useToast'

/** Which of the collected vacancies to apply to. */
export function useReviewPicks() {
  const store = useRunStore()
  const toast = useToast()
  const picked = ref<ReadonlySet<string>>(new Set())

  // A new queue begins with everything picked. One that was there before the page has lost its picks.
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
