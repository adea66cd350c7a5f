import { computed, inject, ref, shallowRef } from 'vue'
import { api, type LinkedInProfileDraft } from '@shared/api'
import { sendsUserAway } from '@shared/components/linkedinProfile/useWaitingState'
import { useLatest } from '@shared/composables/useLatest'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { apiErrorCode } from '@shared/lib/apiErrors'
import { failureText } from '@shared/lib/failureText'
import type { LinkedInProfileSections } from '@shared/lib/linkedinProfileText'
import { HH_RESUME_PULLER, LINKEDIN_PROFILE_SECTIONS } from '@shared/lib/profileTools'
import { buildErrorText, buildOperationText, profileErrorText, resumeErrorText } from './importErrors'
import type { ImportSource } from './useImportSource'

type ProfileLanguage = 'en' | 'ru'

/** The profile that the AI writes from the resume, in either language, and the profile as LinkedIn shows it now. */
export function useProfileDraft({ fromBuilder, builderRunId }: ImportSource) {
  const pullResume = inject(HH_RESUME_PULLER, null)
  const readSections = inject(LINKEDIN_PROFILE_SECTIONS, null)
  const toast = useToast()
  /** Cancelled when the drafts are those of another resume. */
  const latest = useLatest()

  const lang = ref<ProfileLanguage>('en')
  const loading = ref(false)
  const error = ref('')
  const profile = shallowRef<LinkedInProfileDraft | null>(null)
  const before = shallowRef<LinkedInProfileSections | null>(null)
  /** LinkedIn refused the last request, and the user has to see to that on another page. */
  const isWaiting = ref(false)
  /** The user asked to read the profile once more. */
  const rereading = ref(false)
  /** What the server used. */
  const usedSource = ref('')
  /** The message of the last reading that failed. A busy browser stops both readings for the same reason. */
  let told = ''
  let drafts: Partial<Record<ProfileLanguage, LinkedInProfileDraft>> = {}

  const positions = computed(() => profile.value?.experience ?? [])
  /** The builder's draft doesn't tell which job is the current one. */
  const current = computed(() => (usedSource.value === 'builder' ? undefined : positions.value[0]))
  const past = computed(() => (usedSource.value === 'builder' ? positions.value : positions.value.slice(1)))

  function tell(text: string): void {
    if (text !== told) toast.info(text)
    told = text
  }

  /** The text of the HH resume. When it is empty, the server uses the one that it has stored. */
  async function readResume(): Promise<string> {
    if (!pullResume) return ''
    const answer = await pullResume().catch(() => ({ ok: false, text: '', error: 'network' }))
    if (answer.ok && answer.text) return answer.text
    tell(resumeErrorText(answer.error))
    return ''
  }

  async function readCurrentProfile(): Promise<void> {
    if (!readSections) return
    const isCurrent = latest.capture()
    const answer = await readSections().catch(() => null)
    if (!answer || !isCurrent()) return
    isWaiting.value = sendsUserAway(answer.error)
    const text = profileErrorText(answer.error)
    if (answer.ok && answer.sections) before.value = answer.sections
    else if (text) tell(text)
  }

  async function readAgain(): Promise<void> {
    if (rereading.value) return
    rereading.value = true
    told = ''
    await readCurrentProfile()
    rereading.value = false
  }

  /** Asks the server for a draft in the chosen language. Returns whether it is shown. */
  async function request(keepOthers: boolean): Promise<boolean> {
    if (loading.value) return false
    const isCurrent = latest.capture()
    const runId = builderRunId.value
    const language = lang.value
    if (fromBuilder.value && runId === null) {
      error.value = buildErrorText('builder_draft_missing')
      return false
    }
    loading.value = true
    told = ''
    error.value = ''
    try {
      const resume = runId === null ? await readResume() : ''
      if (!isCurrent()) return false
      await readCurrentProfile()
      if (!isCurrent()) return false
      const answer = await (runId === null
        ? api.linkedinImportExtract(resume, language)
        : api.linkedinImportFromBuilder(runId, language))
      if (!isCurrent()) return false
      if (!answer.ok || !answer.profile) {
        error.value = buildErrorText(answer.error || 'ai_failed')
        return false
      }
      profile.value = answer.profile
      drafts = { ...(keepOthers ? drafts : {}), [language]: answer.profile }
      usedSource.value = answer.source ?? ''
      return true
    } catch (failure) {
      if (isCurrent())
        toast.error(
          buildOperationText(apiErrorCode(failure)) ??
            failureText(failure, t('Не удалось собрать черновик профиля.')),
        )
      return false
    } finally {
      loading.value = false
    }
  }

  /** Shows the draft in the other language, which is written if it doesn't exist yet. */
  async function switchLang(next: ProfileLanguage): Promise<void> {
    const previous = lang.value
    if (next === previous || loading.value) return
    lang.value = next
    if (!profile.value) return
    const known = drafts[next]
    if (known) profile.value = known
    else if (!(await request(true))) lang.value = previous
  }

  function reset(): void {
    latest.cancel()
    drafts = {}
    profile.value = null
    before.value = null
    isWaiting.value = false
    usedSource.value = ''
    error.value = ''
  }

  return {
    lang,
    loading,
    error,
    profile,
    before,
    isWaiting,
    usedSource,
    current,
    past,
    /** There is a draft, but the old texts beside it are missing. */
    isUnread: computed(() => profile.value !== null && before.value === null && readSections !== null),
    readCurrentProfile,
    rereading,
    readAgain,
    build: () => request(false),
    switchLang,
    reset,
  }
}

export type ProfileDraft = ReturnType<typeof useProfileDraft>
