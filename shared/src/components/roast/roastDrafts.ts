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

const KEPT = 'roast'
/** What was typed before the HH account changed, until it is known to what. */
let aside: typeof EMPTY | null = null

onServerStateEvent((event) => {
  if (event !== 'session-reset' && event !== 'hh-session-switched') return
  if (event === 'hh-session-switched') aside ??= { ...roastDrafts }
  else {
    if (hasOwnTexts()) keptDrafts.set(KEPT, { ...roastDrafts })
    aside = null
  }
  Object.assign(roastDrafts, EMPTY)
})

/** Whoever had to link an HH account, or to sign in again, here or to HH, finds their texts as they were. */
export function claimDrafts(scope: AnalysisScope | null): void {
  aside ??= (keptDrafts.get(KEPT) as typeof EMPTY | undefined) ?? null
  keptDrafts.delete(KEPT)
  const before = aside?.scope?.accountId
  if (scope && (before === null || before === scope.accountId)) Object.assign(roastDrafts, aside)
  aside = null
  roastDrafts.scope = scope
}
