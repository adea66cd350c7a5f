import { computed, onScopeDispose, reactive, ref, shallowRef } from 'vue'
import {
  keepLinkedInAnswerDraft,
  type LinkedInAnswerDraft,
  linkedInAnswerDraftEpoch,
  takeLinkedInAnswerDraft,
} from '@/lib/linkedinAnswers'
import type {
  CandidateQuestionnaire,
  LinkedInAnswerHub,
  LinkedInScreeningQuestion,
} from '@/lib/SidecarClient'
import { warnBeforeUnload } from '@shared/lib/unloadWarning'

type QuestionId = LinkedInScreeningQuestion['id']
export type AnswerEdit = LinkedInAnswerDraft['answers'][string]

/** What takes the place of unsaved edits: those of the questionnaire, which has just been stored, or all of them. */
export type Reset = 'profile' | 'all'

/**
 * What the sidecar has stored, and what the user is typing over it. A reload never takes away an unsaved edit; when
 * the panel closes, or the answers change hands, the edits wait for their owner.
 */
export function useAnswerEdits() {
  const draftEpoch = linkedInAnswerDraftEpoch()

  const hub = shallowRef<LinkedInAnswerHub | null>(null)
  /** Replaced at each change, never edited in place. */
  const profile = shallowRef<CandidateQuestionnaire | null>(null)
  /** The stored questionnaire that the edits started from, as JSON, and its revision. */
  const baseline = ref('')
  const profileRevision = ref(0)
  const dirty = computed(() => profile.value !== null && JSON.stringify(profile.value) !== baseline.value)
  const edits = reactive(new Map<QuestionId, AnswerEdit>())

  function startProfile(from: CandidateQuestionnaire, stored: string, revision: number): void {
    profile.value = from
    baseline.value = stored
    profileRevision.value = revision
  }

  /** Takes over what the sidecar answered; true when there is something for the user to go on with. */
  function accept(data: LinkedInAnswerHub, reset?: Reset): boolean {
    const switched = data.owner_id !== hub.value?.owner_id
    if (switched) {
      preserveDraft()
      edits.clear()
    }
    const restored = switched && reset !== 'all' ? takeLinkedInAnswerDraft(data.owner_id) : undefined
    const stored = JSON.stringify(data.profile)
    if (switched || reset || !dirty.value) startProfile(data.profile, stored, data.revision)
    const unsaved = restored?.profile && JSON.stringify(restored.profile) !== stored ? restored.profile : null
    if (restored && unsaved) startProfile(unsaved, restored.baseline, restored.profileRevision)

    for (const { id, answer, revision, can_remember: remember } of data.questions) {
      const kept = restored?.answers[id]
      const edit = edits.get(id)
      if (kept && kept.value !== answer) {
        edits.set(id, kept)
      } else if (!edit || reset === 'all') {
        edits.set(id, { value: answer, baseline: answer, revision, remember })
      } else if (!isEdited(edit) || edit.value === answer) {
        edits.set(id, { value: answer, baseline: answer, revision, remember: edit.remember })
      }
    }
    hub.value = data
    return unsaved !== null || data.questions.length > 0
  }

  function preserveDraft(): void {
    if (!hub.value) return
    const answers: LinkedInAnswerDraft['answers'] = {}
    for (const { id } of hub.value.questions) {
      const edit = edits.get(id)
      if (edit && isEdited(edit)) answers[id] = edit
    }
    const draft: LinkedInAnswerDraft = {
      profile: dirty.value ? profile.value : null,
      baseline: baseline.value,
      profileRevision: profileRevision.value,
      answers,
    }
    keepLinkedInAnswerDraft(hub.value.owner_id, draft, draftEpoch)
  }

  function editAnswer(id: QuestionId, change: Partial<AnswerEdit>): void {
    const edit = edits.get(id)
    if (edit) Object.assign(edit, change)
  }

  /** The stored answer is the one that the user sees. */
  const isStored = ({ id, answer }: LinkedInScreeningQuestion) =>
    answer !== null && edits.get(id)?.value === answer

  onScopeDispose(warnBeforeUnload(() => dirty.value || [...edits.values()].some(isEdited)))
  onScopeDispose(preserveDraft)
  return { hub, profile, profileRevision, dirty, edits, accept, editAnswer, isStored }
}

const isEdited = ({ value, baseline }: AnswerEdit) => value !== baseline
