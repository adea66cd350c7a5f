import type { ResumeBuilderDraft } from '@shared/api'
import type { ResumeBuilder } from '@shared/composables/useResumeBuilder'
import { withEdits } from '@shared/lib/userEdits'
import type { useDraftEdits } from './useDraftEdits'
import type { useInterview } from './useInterview'

/** The texts that the user had typed when they left the page, and for which resume and question. */
interface Typed {
  runId: number | null
  question: string | undefined
  answer: string
  draft: ResumeBuilderDraft | null
  /** The draft that the server had then. */
  saved: ResumeBuilderDraft | null
}

/**
 * Set when the user left the page while a request was on its way. The server may not have got the texts that it
 * contained.
 */
let left: Typed | undefined

/**
 * Restores the texts that the user had typed when their session expired, or when they left the page without waiting for
 * the AI.
 */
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
    saved: builder.draft,
  })

  /** Call it when the user leaves the page. */
  function leave(): void {
    if (builder.busy) left = take()
  }

  /** Call it when the resume is open again. Without an argument it restores the texts from the last `leave`. */
  function bringBack(before = left): void {
    left = undefined
    if (builder.runId === null || before?.runId !== builder.runId) return
    if (before.draft && builder.draft) draft.current = withEdits(builder.draft, before.saved, before.draft)
    if (before.question === builder.question?.text) interview.answer = before.answer
  }

  return { take, leave, bringBack }
}
