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
import { warnBeforeDraftLoss } from '@shared/lib/unloadWarning'

type QuestionId = LinkedInScreeningQuestion['id']
export type AnswerEdit = LinkedInAnswerDraft['answers'][string]

/** Which edits an answer of the sidecar replaces: those of the questionnaire, which was just saved, or all. */
export type Reset = 'profile' | 'all'

/**
 * The stored answers and the user's edits of them. A reload keeps every unsaved edit. When the panel closes, or the
 * answers of another account arrive, the edits are kept as a draft for their own account.
 */
export function useAnswerEdits() {
  const draftEpoch = linkedInAnswerDraftEpoch()

  const hub = shallowRef<LinkedInAnswerHub | null>(null)
  /** Replaced at each change; don't edit it. */
  const profile = shallowRef<CandidateQuestionnaire | null>(null)
  /** The stored questionnaire from which the edits started, as JSON, and its revision. */
  const baseline = ref('')
  const profileRevision = ref(0)
  const dirty = computed(() => profile.value !== null && JSON.stringify(profile.value) !== baseline.value)
  const edits = reactive(new Map<QuestionId, AnswerEdit>())

  function startProfile(from: CandidateQuestionnaire, stored: string, revision: number): void {
    profile.value = from
    baseline.value = stored
    profileRevision.value = revision
  }

  /** Shows what the sidecar answered. Returns true when there are questions or restored edits to go on with. */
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

  /** True when the answer that the user sees is stored. */
  const isStored = ({ id, answer }: LinkedInScreeningQuestion) =>
    answer !== null && edits.get(id)?.value === answer

  onScopeDispose(warnBeforeDraftLoss(() => dirty.value || [...edits.values()].some(isEdited)))
  onScopeDispose(preserveDraft)
  return { hub, profile, profileRevision, dirty, edits, accept, editAnswer, isStored }
}

const isEdited = ({ value, baseline }: AnswerEdit) => value !== baseline
