/*
 * Covers which job addresses are accepted, and how drafts are kept per owner, handed out once and
 * dropped when the epoch moves on. The drafts and the epoch are state of the module, so the steps
 * of the second test depend on their order.
 */
import { expect, it } from 'vitest'
import {
  applicationUrl,
  clearLinkedInAnswerDrafts,
  keepLinkedInAnswerDraft,
  type LinkedInAnswerDraft,
  linkedInAnswerDraftEpoch,
  takeLinkedInAnswerDraft,
} from './linkedinAnswers'

const JOB = 'https://www.linkedin.com/jobs/view/123/'

// Parsing lowers the case of scheme and host and drops the default port 443, so the second row
// passes. A bare "?" passes too: its `search` is empty, though `href` keeps the mark.
it.each([
  [JOB, JOB],
  ['HTTPS://WWW.LinkedIn.com:443/jobs/view/123/', JOB],
  [`${JOB}?`, `${JOB}?`],
  [`${JOB}?trk=public`, ''],
  [`${JOB}#apply`, ''],
  ['https://www.linkedin.com/jobs/view/123', ''],
  ['https://www.linkedin.com/jobs/view/12a/', ''],
  ['https://linkedin.com/jobs/view/123/', ''],
  ['http://www.linkedin.com/jobs/view/123/', ''],
  ['https://user@www.linkedin.com/jobs/view/123/', ''],
  ['https://www.linkedin.com.evil.example/jobs/view/123/', ''],
  ['/jobs/view/123/', ''],
  [null, ''],
])('opens %j as %j', (value, url) => {
  expect(applicationUrl(value)).toBe(url)
})

it('keeps each owner’s edits until they are taken, and none of a former user', () => {
  const answers = { q1: { value: 'да', baseline: null, revision: 1, remember: true } }
  const draft: LinkedInAnswerDraft = { profile: null, baseline: '', profileRevision: 1, answers }
  const epoch = linkedInAnswerDraftEpoch()
  keepLinkedInAnswerDraft(1, draft, epoch)
  keepLinkedInAnswerDraft(2, draft, epoch)
  // No profile and no answers means nothing is left to keep, so this deletes the second owner's
  // draft.
  keepLinkedInAnswerDraft(2, { ...draft, answers: {} }, epoch)
  answers.q1.value = 'позже'
  expect(takeLinkedInAnswerDraft(1)?.answers.q1?.value).toBe('да')
  expect([takeLinkedInAnswerDraft(1), takeLinkedInAnswerDraft(2)]).toEqual([undefined, undefined])

  clearLinkedInAnswerDrafts()
  // The clearing raised the epoch, so a draft with the earlier number is ignored.
  keepLinkedInAnswerDraft(1, draft, epoch)
  expect(takeLinkedInAnswerDraft(1)).toBeUndefined()
})
