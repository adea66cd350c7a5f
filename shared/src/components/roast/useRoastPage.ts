import { ref } from 'vue'
import { createRoastState } from './roastState'
import { useRoastApply } from './useRoastApply'
import { useRoastPlan } from './useRoastPlan'
import { useRoastPrompt } from './useRoastPrompt'
import { useRoastAccount, useRoastRestore } from './useRoastRestore'
import { useRoastReview } from './useRoastReview'

/** The state and the actions of the review page, which passes them to its components as `roast`. */
export function useRoastPage() {
  const page = createRoastState()
  /** True until the page has found out which user and HH account it is for, and has restored their last review. */
  const restoringAnalysis = ref(true)
  const account = useRoastAccount(page)
  const prompt = useRoastPrompt(page)
  const plan = useRoastPlan(page, () => account.isUsable)
  const apply = useRoastApply(page, plan, () => account.isUsable)
  const review = useRoastReview(page, { account, prompt, plan }, () => restoringAnalysis.value)
  const restore = useRoastRestore(page, restoringAnalysis, { account, prompt, plan, review })
  return { page, restoringAnalysis, account, prompt, plan, apply, review, restore }
}

export type RoastPage = ReturnType<typeof useRoastPage>
