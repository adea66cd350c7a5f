import { ref } from 'vue'
import { createRoastState } from './roastState'
import { useRoastApply } from './useRoastApply'
import { useRoastPlan } from './useRoastPlan'
import { useRoastPrompt } from './useRoastPrompt'
import { useRoastAccount, useRoastRestore } from './useRoastRestore'
import { useRoastReview } from './useRoastReview'

/** Everything that the review page knows and does, by duty. The page hands it to its parts. */
export function useRoastPage() {
  const page = createRoastState()
  /** Until it is known whose page it is, and what they last saw here. */
  const restoringAnalysis = ref(true)
  const account = useRoastAccount(page)
  const prompt = useRoastPrompt(page)
  const plan = useRoastPlan(page, () => account.isUsable)
  const apply = useRoastApply(page, plan, () => account.isUsable)
  const review = useRoastReview(page, { account, prompt, plan }, () => restoringAnalysis.value)
  const restore = useRoastRestore(page, restoringAnalysis, { account, prompt, plan, forget: review.forget })
  return { page, restoringAnalysis, account, prompt, plan, apply, review, restore }
}

export type RoastPage = ReturnType<typeof useRoastPage>
