import { reactive } from 'vue'
import { keptDrafts } from '@shared/lib/keptDrafts'
import { type AnalysisScope, loadAnalysis } from '@shared/lib/resumeAnalysisStorage'
import { onServerStateEvent } from '@shared/lib/serverStateBus'
import { warnBeforeDraftLoss, warnBeforeSignOut } from '@shared/lib/unloadWarning'
import { hasUnsavedTexts } from './roastRun'

const EMPTY = {
  /** The text of a resume that the user has pasted for a review. */
  resumeText: '',
  /** The last such text that was reviewed. It is stored together with the review, so it can't get lost. */
  reviewedText: '',
  customPrompt: '',
  /** The prompt that is saved on the server; null until it is known. */
  savedPrompt: null as string | null,
  /** The user and the HH account to which these texts belong. */
  scope: null as AnalysisScope | null,
}

/** The texts that the user has typed on the review page. They are kept while the user visits other pages. */
export const roastDrafts = reactive({ ...EMPTY })

/** Whether the prompt has unsaved changes. Spaces at its start and end don't count. */
export const hasPromptChanged = (): boolean =>
  roastDrafts.customPrompt.trim() !== (roastDrafts.savedPrompt ?? '').trim()

function hasOwnTexts(): boolean {
  const { resumeText, reviewedText } = roastDrafts
  return (resumeText.trim() !== '' && resumeText !== reviewedText) || hasPromptChanged()
}
warnBeforeDraftLoss(hasOwnTexts)

// The proposed edits are stored in the browser, but a sign-out deletes them.
warnBeforeSignOut(() => hasUnsavedTexts(loadAnalysis(roastDrafts.scope)))

/** The key under which the texts of an HH account are kept. Null means that there is no account. */
const keptAs = (accountId: number | null) => `roast:${accountId}`

onServerStateEvent((event) => {
  if (event !== 'session-reset' && event !== 'hh-session-switched') return
  // If the account isn't known yet, the texts go to the next account that becomes active.
  if (hasOwnTexts()) keptDrafts.set(keptAs(roastDrafts.scope?.accountId ?? null), { ...roastDrafts })
  Object.assign(roastDrafts, EMPTY)
})

/**
 * Restores the texts that were kept for an HH account: after the user has switched back to it, connected their first
 * one, or signed in again.
 */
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
