import type { ResumeBuilderDraft } from '@shared/api'
import type { ResumeBuilder } from '@shared/composables/useResumeBuilder'
import type { useDraftEdits } from './useDraftEdits'
import type { useInterview } from './useInterview'

/** What the user had typed, and where. */
interface Typed {
  runId: number | null
  question: string | undefined
  answer: string
  draft: ResumeBuilderDraft | null
}

/** From the last time that the user left during a request. What it has sent may not have arrived. */
let left: Typed | undefined

/** Brings back what the user had typed when their session expired, or when they didn't wait for the AI's answer. */
export function useLeftTexts(
  builder: ResumeBuilder,
  interview: ReturnType<typeof useInterview>,
  draft: ReturnType<typeof useDraftEdits>,
) {
  const take = (): Typed => ({
    runId: builder.runId,
    question: builder.question?.text,
    answer: interview.answer,
    draft: draft.dirty ? draft.current : null,
  })

  /** Call it when the user leaves. */
  function leave(): void {
    if (builder.busy) left = take()
  }

  /** Call it once the run is open again: by default with what the user had left during a request. */
  function bringBack(before = left): void {
    left = undefined
    if (builder.runId === null || before?.runId !== builder.runId) return
    if (before.draft && builder.draft) draft.current = before.draft
    if (before.question === builder.question?.text) interview.answer = before.answer
  }

  return { take, leave, bringBack }
}
