import { reactive } from 'vue'
import { keptDrafts } from '@shared/lib/keptDrafts'
import { type AnalysisScope, loadAnalysis } from '@shared/lib/resumeAnalysisStorage'
import { onServerStateEvent } from '@shared/lib/serverStateBus'
import { warnBeforeDraftLoss, warnBeforeSignOut } from '@shared/lib/unloadWarning'
import { hasUnsavedTexts } from './roastRun'

const EMPTY = {
  /** A resume to be reviewed that the user has pasted. */
  resumeText: '',
  /** The last one whose review has begun; it is stored with that. */
  reviewedText: '',
  customPrompt: '',
  /** What the server has; null while that isn't known. */
  savedPrompt: null as string | null,
  /** Whose texts these are. */
  scope: null as AnalysisScope | null,
}

/** What the user has typed on the review page. It is kept while they look at other pages. */
export const roastDrafts = reactive({ ...EMPTY })

/** Whether the user's own prompt is to be saved. Blanks at its ends don't count. */
export const hasPromptChanged = (): boolean =>
  roastDrafts.customPrompt.trim() !== (roastDrafts.savedPrompt ?? '').trim()

function hasOwnTexts(): boolean {
  const { resumeText, reviewedText } = roastDrafts
  return (resumeText.trim() !== '' && resumeText !== reviewedText) || hasPromptChanged()
}
warnBeforeDraftLoss(hasOwnTexts)

// The edits that a review has led to are stored, but not for longer than their user is signed in.
warnBeforeSignOut(() => hasUnsavedTexts(loadAnalysis(roastDrafts.scope)))

/** Each HH account has texts of its own; null stands for none. */
const keptAs = (accountId: number | null) => `roast:${accountId}`

warnBeforeSignOut(() => [...keptDrafts.keys()].some((key) => key.startsWith('roast:')))

onServerStateEvent((event) => {
  if (event !== 'session-reset' && event !== 'hh-session-switched') return
  // Typed before it was known for which account, they are for the next one.
  if (hasOwnTexts()) keptDrafts.set(keptAs(roastDrafts.scope?.accountId ?? null), { ...roastDrafts })
  Object.assign(roastDrafts, EMPTY)
})

/** Whoever returns to an HH account, links their first one, or signs in again, finds their texts as they were. */
export function claimDrafts(scope: AnalysisScope | null): void {
  if (scope && !hasOwnTexts()) {
    const key = [scope.accountId, null].map(keptAs).find((each) => keptDrafts.has(each))
    if (key) {
      Object.assign(roastDrafts, keptDrafts.get(key))
      keptDrafts.delete(key)
    }
  }
  roastDrafts.scope = scope
}
