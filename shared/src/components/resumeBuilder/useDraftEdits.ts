import { computed, reactive, readonly, ref, shallowRef, watch } from 'vue'
import type { DraftExperience, ResumeBuilderDraft, ResumeBuilderSuggestion } from '@shared/api'
import { serializeSettings } from '@shared/composables/useDirtyTracker'
import type { ResumeBuilder } from '@shared/composables/useResumeBuilder'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { skillsIn } from './draftText'

const MAX_TITLE = 120
const MAX_SUGGESTED_SKILLS = 30

/** A field for which the AI can write a text. */
export type SuggestedField = 'title' | 'skills' | 'about' | 'experience'

/** The skills are a list. */
type FieldValue = string | string[]

const equal = (one: unknown, other: unknown) => serializeSettings(one) === serializeSettings(other)

/** The draft as the user edits it, until the server has it. */
export function useDraftEdits(builder: ResumeBuilder) {
  /** Never changed in place: each edit replaces it. */
  const current = shallowRef<ResumeBuilderDraft | null>(null)
  const saving = ref(false)
  /** The user's text that the last one of the AI has replaced. */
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

  /** Returns true when the server has all edits, also those that were made meanwhile. */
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

  /** Puts the AI's text into a field, unless the user has edited the field meanwhile. */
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
    // The entry was removed.
    if (after === undefined) return
    if (!equal(before, after)) {
      useToast().info(t('Поле изменилось, пока AI думал, — твой текст остался.'))
      return
    }
    const written = valueFrom(field, text)
    // Of several texts in a row, the first one is the user's.
    const isAgain = restorable.value === nameOf(field, place)
    const own = isAgain && replaced.value ? replaced.value.own : after
    current.value = withValue(now, field, place, written)
    replaced.value = own.length ? { field, index: place, own, written } : null
  }

  /** The field, named as in `suggesting`, whose own text can be brought back: until the user edits the AI's. */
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

/** A field as `suggesting` names it. */
const nameOf = (field: SuggestedField, index: number) =>
  field === 'experience' ? `${field}:${index}` : field

/** Finds an entry of the old list in the new one; -1 if it was removed. An edited entry stays in its place. */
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
