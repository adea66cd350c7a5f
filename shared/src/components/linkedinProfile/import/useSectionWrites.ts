import { computed, ref, shallowRef, watch } from 'vue'
import type { LinkedInSection } from '@shared/api'
import {
  unknownText,
  useProfileWriter,
  type WriteOutcome,
} from '@shared/components/linkedinProfile/useProfileWriter'
import { sendsUserAway } from '@shared/components/linkedinProfile/useWaitingState'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import type { LinkedInProfileSections } from '@shared/lib/linkedinProfileText'
import { formatAppliedSections } from '@shared/lib/linkedinSections'
import type { LinkedInProfileApplyRequest } from '@shared/lib/profileTools'
import { sessionEpoch } from '@shared/lib/serverStateBus'
import { profileErrorText } from './importErrors'
import type { ProfileDraft } from './useProfileDraft'

/** The sections whose old text is known, so that it can be put back. */
const RESTORABLE = ['headline', 'about'] as const
type Restorable = (typeof RESTORABLE)[number]

/** Writes the chosen sections of the draft to LinkedIn, and puts the old texts back. */
export function useSectionWrites(draft: ProfileDraft) {
  const apply = useProfileWriter()
  const toast = useToast()

  const selected = ref<Record<LinkedInSection, boolean>>({
    headline: true,
    about: true,
    experience: true,
    skills: true,
  })
  const applying = ref(false)
  /** What the last write has put on LinkedIn. */
  const applied = ref<string[]>([])
  /** What it may have put there: its answer was lost. */
  const unknown = ref<string[]>([])
  /** The profile as it was before the first write. */
  const snapshot = shallowRef<LinkedInProfileSections | null>(null)
  /** The sections of the snapshot that have another text on LinkedIn now. */
  const replaced = ref<Restorable[]>([])

  const oldText = (section: Restorable) => snapshot.value?.[section]?.trim() ?? ''
  const restorable = computed(() => replaced.value.filter(oldText))
  /** LinkedIn takes no empty text, so the user has to delete the new one there. */
  const toClear = computed(() => replaced.value.filter((section) => !oldText(section)))

  const request = computed((): LinkedInProfileApplyRequest => {
    const { headline, about, skills } = draft.profile.value ?? {}
    const values = { headline, about, experience: draft.current.value?.description, skills }
    const chosen = Object.entries(values).filter(
      ([section, value]) => selected.value[section as LinkedInSection] && value?.length,
    )
    return { confirmed: true, ...Object.fromEntries(chosen) }
  })
  const hasSelection = computed(() => Object.keys(request.value).length > 1)

  function select(section: LinkedInSection, on: boolean): void {
    selected.value[section] = on
  }

  watch(draft.loading, (loading) => loading && (applied.value = unknown.value = []), { flush: 'sync' })

  /**
   * Sends a request to LinkedIn, and reads the profile afterwards if it went through. `land` also gets the profile as it
   * was before.
   */
  async function send(
    body: LinkedInProfileApplyRequest,
    land: (answer: WriteOutcome, before: LinkedInProfileSections | null) => void,
  ): Promise<void> {
    if (!apply || applying.value) return
    const session = sessionEpoch.value
    applying.value = true
    try {
      // Without the old texts there would be no way back.
      if (!draft.before.value) await draft.readCurrentProfile()
      if (session !== sessionEpoch.value) return
      const before = draft.before.value
      const answer = await apply(body).catch((): WriteOutcome => ({ ok: false, error: 'network' }))
      if (session !== sessionEpoch.value) return
      unknown.value = answer.unknown ?? []
      draft.isWaiting.value = sendsUserAway(answer.error)
      land(answer, before)
      if (answer.ok) await draft.readCurrentProfile()
    } finally {
      applying.value = false
    }
  }

  async function applyToLinkedIn(): Promise<void> {
    if (!hasSelection.value) return
    await send(request.value, ({ ok, error = 'network', applied: written = [] }, before) => {
      applied.value = written
      if (written.length && before) snapshot.value ??= { ...before }
      if (snapshot.value)
        replaced.value = RESTORABLE.filter((key) => replaced.value.includes(key) || written.includes(key))
      const names = formatAppliedSections(written)
      if (ok) toast.success(t('Профиль обновлён: {p0}', { p0: names }))
      else if (unknown.value.length) toast.error(unknownText(unknown.value))
      else
        toast.error(
          profileErrorText(error) ??
            t('LinkedIn не дал применить всё. Применено: {p0}.', { p0: names || t('ничего') }),
        )
    })
  }

  async function restoreBefore(): Promise<void> {
    const sent = restorable.value
    if (!sent.length) return
    const texts: Partial<Record<Restorable, string>> = Object.fromEntries(
      sent.map((section) => [section, snapshot.value?.[section]]),
    )
    await send({ confirmed: true, ...texts }, ({ ok, error = 'network', applied: written = [] }) => {
      const restored = sent.filter((section) => written.includes(section))
      const isLeft = (section: string) => !restored.some((each) => each === section)
      replaced.value = replaced.value.filter(isLeft)
      applied.value = applied.value.filter(isLeft)
      if (!replaced.value.length) snapshot.value = null
      if (restored.length === RESTORABLE.length) toast.success(t('Вернули прежние хедлайн и «О себе».'))
      else if (restored.length)
        toast.success(t('Вернули прежний текст: {p0}.', { p0: formatAppliedSections(restored) }))
      if (!ok || restored.length < sent.length)
        toast.error((ok ? undefined : profileErrorText(error)) ?? t('Не удалось вернуть прежний текст.'))
    })
  }

  function reset(): void {
    applied.value = unknown.value = []
    snapshot.value = null
    replaced.value = []
  }

  return {
    canWrite: apply !== null,
    selected,
    select,
    applying,
    applied,
    unknown,
    restorable,
    toClear,
    hasSelection,
    /** The profile before the first write, or as it was last read. */
    shownBefore: computed(() => snapshot.value ?? draft.before.value),
    applyToLinkedIn,
    restoreBefore,
    reset,
  }
}
