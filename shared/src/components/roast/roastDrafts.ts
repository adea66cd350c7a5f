import { reactive } from 'vue'
import { onServerStateEvent } from '@shared/lib/serverStateBus'
import { warnBeforeDraftLoss } from '@shared/lib/unloadWarning'

const EMPTY = {
  /** A resume to be reviewed that the user has pasted. */
  resumeText: '',
  /** The last one whose review has begun; it is stored with that. */
  reviewedText: '',
  customPrompt: '',
  /** What the server has; null while that isn't known. */
  savedPrompt: null as string | null,
  /** There is no HH account yet. Whoever leaves the page to link one gets their texts back afterwards. */
  hasNoAccount: false,
}

/** What the user has typed on the review page. It is kept while they look at other pages. */
export const roastDrafts = reactive({ ...EMPTY })

/** Whether the user's own prompt is to be saved. Blanks at its ends don't count. */
export const hasPromptChanged = (): boolean =>
  roastDrafts.customPrompt.trim() !== (roastDrafts.savedPrompt ?? '').trim()

warnBeforeDraftLoss(() => {
  const { resumeText, reviewedText } = roastDrafts
  return (resumeText.trim() !== '' && resumeText !== reviewedText) || hasPromptChanged()
})

onServerStateEvent((event) => {
  const isOthers = event === 'hh-session-switched' && !roastDrafts.hasNoAccount
  if (event === 'session-reset' || isOthers) Object.assign(roastDrafts, EMPTY)
})
