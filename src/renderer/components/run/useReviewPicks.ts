import { computed, reactive, ref } from 'vue'
import { runStartError } from '@/lib/runMessages'
import { useRunStore } from '@/stores/run'
import { useToast } from '@shared/composables/useToast'
import { isStillHhAccount } from './isStillHhAccount'

/** The vacancies of the review queue that the user has ticked: at first, all of them. */
export function useReviewPicks() {
  const store = useRunStore()
  const toast = useToast()
  const items = computed(() => store.review.items)
  const picked = computed(() => {
    const unticked = new Set(store.review.unticked)
    return new Set(items.value.map(({ vid }) => vid).filter((vid) => !unticked.has(vid)))
  })

  const checking = ref(false)

  function togglePick(vid: string): void {
    const { review } = store
    review.unticked = picked.value.has(vid)
      ? [...review.unticked, vid]
      : review.unticked.filter((each) => each !== vid)
  }

  async function startApproved(): Promise<void> {
    const { platform } = store.review
    const ids = items.value.map(({ vid }) => vid).filter((vid) => picked.value.has(vid))
    if (ids.length === 0 || checking.value) return
    if (platform === 'hh' && !(await isHhAccountOfSearch())) return
    const result = await store.reviewStart(ids, store.boardLetters[platform])
    if (!result.ok) toast.error(runStartError(platform, result.error))
  }

  async function isHhAccountOfSearch(): Promise<boolean> {
    const { review } = store
    checking.value = true
    const isSame = await isStillHhAccount(review.hhAccount ?? store.hhAccounts.active?.id)
    checking.value = false
    // The user has been told, so the next press is for the new one. Without an answer, they know nothing yet.
    if (!store.hhAccounts.failed) review.hhAccount = store.hhAccounts.active?.id
    return isSame
  }

  return reactive({ picked, checking, togglePick, startApproved })
}
