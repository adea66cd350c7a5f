import { computed, reactive, ref, shallowReactive } from 'vue'
import { runStartError } from '@/lib/runMessages'
import type { ReviewItem } from '@/lib/SidecarClient'
import { useRunStore } from '@/stores/run'
import { useToast } from '@shared/composables/useToast'
import { isStillHhAccount } from './isStillHhAccount'

/** The ticked vacancies of each list, kept while the user looks at other pages. */
const picksOfLists = shallowReactive(new WeakMap<readonly ReviewItem[], ReadonlySet<string>>())

/** The vacancies of the review queue that the user has ticked: at first, all of them. */
export function useReviewPicks() {
  const store = useRunStore()
  const toast = useToast()
  const items = computed(() => store.review.items)
  const picked = computed(() => picksOfLists.get(items.value) ?? new Set(items.value.map(({ vid }) => vid)))

  const checking = ref(false)

  function togglePick(vid: string): void {
    const next = new Set(picked.value)
    if (!next.delete(vid)) next.add(vid)
    picksOfLists.set(items.value, next)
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
    // The user has been told, so the next press is for the new one.
    review.hhAccount = store.hhAccounts.active?.id
    return isSame
  }

  return reactive({ picked, checking, togglePick, startApproved })
}
