import { computed, ref, shallowRef, watch } from 'vue'
import type { LinkedInSection } from '@shared/api'
import {
  unknownText,
  useProfileWriter,
  type WriteOutcome,
} from '@shared/components/linkedinProfile/useProfileWriter'
import { sendsUserAway } from '@shared/components/linkedinProfile/useWaitingState'
import { useLatest } from '@shared/composables/useLatest'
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
  const writer = useProfileWriter()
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
  /** Why not everything was written. */
  const failure = ref('')
  /** Which old texts are back. */
  const restored = ref('')
  const isShown = useLatest().capture()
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

  function forgetOutcome(): void {
    applied.value = unknown.value = []
    failure.value = restored.value = ''
  }
  watch(draft.loading, (loading) => loading && forgetOutcome(), { flush: 'sync' })

  /**
   * Sends a request to LinkedIn, and reads the profile afterwards if it went through. `land` also gets the profile as it
   * was before.
   */
  async function send(
    body: LinkedInProfileApplyRequest,
    land: (answer: WriteOutcome, before: LinkedInProfileSections | null) => void,
  ): Promise<void> {
    if (!writer || applying.value) return
    const session = sessionEpoch.value
    applying.value = true
    unknown.value = []
    failure.value = restored.value = ''
    try {
      // Without the old texts there would be no way back.
      if (!draft.before.value) await draft.readCurrentProfile()
      if (session !== sessionEpoch.value) return
      const before = draft.before.value
      const answer = await writer.write(body).catch((): WriteOutcome => ({ ok: false, error: 'network' }))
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
    const sent = request.value
    await send(sent, ({ ok, error = 'network', applied: written = [] }, before) => {
      applied.value = written
      if (written.length && before) snapshot.value ??= { ...before }
      if (snapshot.value)
        replaced.value = RESTORABLE.filter((key) => replaced.value.includes(key) || written.includes(key))
      const names = formatAppliedSections(written)
      const done = names && t('Применено: {p0}.', { p0: names })
      const reason = profileErrorText(error)
      if (!ok && !unknown.value.length)
        failure.value = reason
          ? [done, reason].filter(Boolean).join(' ')
          : t('LinkedIn не дал применить всё. Применено: {p0}.', { p0: names || t('ничего') })
      else if (!ok) {
        const known = ['confirmed', ...written, ...unknown.value]
        const left = Object.keys(sent).filter((section) => !known.includes(section))
        const notDone = left.length && t('Не записалось: {p0}.', { p0: formatAppliedSections(left) })
        if (notDone) failure.value = [done, notDone].filter(Boolean).join(' ')
      }
      if (isShown()) return
      // The user should still know what became of their public profile.
      if (ok) toast.success(t('Профиль обновлён: {p0}', { p0: names }))
      else
        toast.error(
          [failure.value, unknown.value.length && unknownText(unknown.value)].filter(Boolean).join(' '),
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
      const back = sent.filter((section) => written.includes(section))
      const isNew = (section: string) => !back.some((each) => each === section)
      replaced.value = replaced.value.filter(isNew)
      applied.value = applied.value.filter(isNew)
      if (!replaced.value.length) snapshot.value = null
      if (back.length === RESTORABLE.length) restored.value = t('Вернули прежние хедлайн и «О себе».')
      else if (back.length)
        restored.value = t('Вернули прежний текст: {p0}.', { p0: formatAppliedSections(back) })
      if (!ok || back.length < sent.length)
        failure.value = (ok ? undefined : profileErrorText(error)) ?? t('Не удалось вернуть прежний текст.')
      if (isShown()) return
      if (restored.value) toast.success(restored.value)
      if (failure.value) toast.error(failure.value)
    })
  }

  function reset(): void {
    forgetOutcome()
    snapshot.value = null
    replaced.value = []
  }

  return {
    canWrite: writer !== null,
    isChecking: writer?.isChecking,
    selected,
    select,
    applying,
    applied,
    unknown,
    failure,
    restored,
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
