import { computed, reactive, readonly, ref, shallowRef, watch } from 'vue'
import type { DraftExperience, ResumeBuilderDraft, ResumeBuilderSuggestion } from '@shared/api'
import { serializeSettings } from '@shared/composables/useDirtyTracker'
import type { ResumeBuilder } from '@shared/composables/useResumeBuilder'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { skillsIn } from './draftText'

const MAX_TITLE = 120
const MAX_SUGGESTED_SKILLS = 30

/** The fields for which the AI can write a text. */
export type SuggestedField = 'title' | 'skills' | 'about' | 'experience'

/** Text, or a list for the skills. */
type FieldValue = string | string[]

const equal = (one: unknown, other: unknown) => serializeSettings(one) === serializeSettings(other)

/** The draft of the resume with the user's changes, which are not saved on the server yet. */
export function useDraftEdits(builder: ResumeBuilder) {
  /** The draft is never changed in place: each edit sets a new one. */
  const current = shallowRef<ResumeBuilderDraft | null>(null)
  const saving = ref(false)
  /** The user's own text that the AI has replaced last. */
  const replaced = shallowRef<{
    field: SuggestedField
    index: number
    own: FieldValue
    written: FieldValue
  } | null>(null)
  const dirty = computed(() => current.value !== null && !equal(current.value, builder.draft))

  watch(
    () => builder.draft,
    (draft, before) => {
      const edited = before && current.value && !equal(current.value, before)
      if (!draft || !edited) current.value = draft
    },
    { immediate: true, flush: 'sync' },
  )
  watch(
    () => [current.value?.experience.length, current.value?.education.length].join(),
    () => builder.clearDraftErrors(),
  )

  /** Saves the draft. Returns false if that failed, or if the user has changed the draft during the request. */
  async function save(): Promise<boolean> {
    const sent = current.value
    if (!sent || saving.value) return false
    saving.value = true
    try {
      if (!(await builder.saveDraft(sent))) return false
      if (equal(current.value, sent)) current.value = builder.draft
      return !dirty.value
    } finally {
      saving.value = false
    }
  }

  /** Lets the AI write the text of a field. It is dropped if the user has changed the field meanwhile. */
  async function suggest(field: SuggestedField, index = 0): Promise<void> {
    const asked = current.value
    if (!asked) return
    let place = index
    const stop = watch(
      current,
      (draft, before) => (place = placeAfter(before?.experience ?? [], draft?.experience ?? [], place)),
      { flush: 'sync' },
    )
    const wanted: ResumeBuilderSuggestion =
      field === 'experience' ? { target: field, index, draft: asked } : { target: field, draft: asked }
    const text = await builder.suggest(wanted)
    stop()
    const now = current.value
    if (!text || !now) return
    const [before, after] = [valueOf(asked, field, index), valueOf(now, field, place)]
    // The user has removed the job meanwhile.
    if (after === undefined) return
    if (!equal(before, after)) {
      useToast().info(t('Поле изменилось, пока AI думал, — твой текст остался.'))
      return
    }
    const written = valueFrom(field, text)
    // If the AI writes several texts one after another, keep the user's own text from before the first of them.
    const isAgain = restorable.value === nameOf(field, place)
    const own = isAgain && replaced.value ? replaced.value.own : after
    current.value = withValue(now, field, place, written)
    replaced.value = own.length ? { field, index: place, own, written } : null
  }

  /**
   * The field whose own text can be restored, named as in `suggesting`. Null as soon as the user edits the AI's text.
   */
  const restorable = computed(() => {
    const { field, index, written } = replaced.value ?? {}
    if (!field || index === undefined || !current.value) return null
    if (!equal(valueOf(current.value, field, index), written)) return null
    return nameOf(field, index)
  })

  function restore(): void {
    if (!replaced.value || !current.value) return
    const { field, index, own } = replaced.value
    current.value = withValue(current.value, field, index, own)
    replaced.value = null
  }

  return reactive({ current, dirty, saving: readonly(saving), save, suggest, restorable, restore })
}

/** Returns the name of a field as `suggesting` has it. */
const nameOf = (field: SuggestedField, index: number) =>
  field === 'experience' ? `${field}:${index}` : field

/**
 * Returns the new index of a job after the list has changed, or -1 if the job was removed. The length of the list stays
 * the same when a job is only edited.
 */
function placeAfter(before: DraftExperience[], after: DraftExperience[], place: number): number {
  const entry = before[place]
  if (before.length === after.length) return place
  return entry ? after.indexOf(entry) : -1
}

const valueOf = (draft: ResumeBuilderDraft, field: SuggestedField, index: number): FieldValue | undefined =>
  field === 'experience' ? draft.experience[index]?.description : draft[field]

function valueFrom(field: SuggestedField, text: string): FieldValue {
  if (field === 'title') return (text.trim().split('\n')[0] ?? '').slice(0, MAX_TITLE)
  return field === 'skills' ? skillsIn(text, /[,\n]/).slice(0, MAX_SUGGESTED_SKILLS) : text
}

function withValue(
  draft: ResumeBuilderDraft,
  field: SuggestedField,
  index: number,
  value: FieldValue,
): ResumeBuilderDraft {
  if (field !== 'experience') return { ...draft, [field]: value }
  const experience = draft.experience.map((job, at) =>
    at === index ? { ...job, description: String(value) } : job,
  )
  return { ...draft, experience }
}
