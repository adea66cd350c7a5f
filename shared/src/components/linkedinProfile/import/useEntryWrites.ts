/*
 * Sends the draft's past jobs, education and languages to the adder that the application provides,
 * either for real or as a dry run. Both modes share one path and one adding flag, so they can't
 * overlap. The answer lands in result together with a readable problem, and toasts step in when
 * the page is no longer shown or the call throws.
 */
import { inject, ref, shallowRef } from 'vue'
import { unknownText } from '@shared/components/linkedinProfile/useProfileWriter'
import { sendsUserAway } from '@shared/components/linkedinProfile/useWaitingState'
import { useLatest } from '@shared/composables/useLatest'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { LINKEDIN_ENTRIES_ADDER, type LinkedInProfileAddResult } from '@shared/lib/profileTools'
import { sessionEpoch } from '@shared/lib/serverStateBus'
import { addingErrorText, profileErrorText } from './importErrors'
import type { ProfileDraft } from './useProfileDraft'

/** Adds earlier jobs, education and languages to the LinkedIn profile, or only tries LinkedIn's forms out. */
export function useEntryWrites(draft: ProfileDraft) {
  const add = inject(LINKEDIN_ENTRIES_ADDER, null)
  const toast = useToast()
  /** Which of the two is under way. */
  const adding = ref<'write' | 'check' | null>(null)
  // Null until an answer arrives and again from the start of each run; problem is empty when the
  // answer is ok.
  const result = shallowRef<(LinkedInProfileAddResult & { problem: string }) | null>(null)
  const isShown = useLatest().capture()

  async function addToLinkedIn(dryRun: boolean): Promise<void> {
    const profile = draft.profile.value
    if (!add || !profile || adding.value) return
    const session = sessionEpoch.value
    adding.value = dryRun ? 'check' : 'write'
    result.value = null
    try {
      // From a resume, past leaves out the first job, so three jobs send two. From the builder all
      // three go, as none is known to be current.
      const answer = await add({
        confirmed: true,
        dry_run: dryRun,
        experience: draft.past.value,
        education: profile.education,
        languages: profile.languages,
      })
      // An answer from a former session must not reach the state of the new one. The finally block
      // still frees adding.
      if (session !== sessionEpoch.value) return
      const problem = answer.ok ? '' : problemOf(answer, dryRun)
      result.value = { ...answer, problem }
      draft.isWaiting.value = sendsUserAway(answer.error)
      // On the page, result already tells the outcome. After a dry run nobody needs to hear of it
      // elsewhere.
      if (isShown() || dryRun) return
      if (answer.added?.length) toast.success(t('Профиль обновлён: {p0}', { p0: answer.added.join('; ') }))
      if (problem) toast.error(problem)
    } catch {
      // The assertion holds because LINKEDIN_TOOL_ERRORS has an entry for network.
      toast.error(profileErrorText('network')!)
    } finally {
      adding.value = null
    }
  }

  // An answer without a code also takes the first return, where addingErrorText falls back to
  // network.
  function problemOf({ error }: LinkedInProfileAddResult, dryRun: boolean): string {
    if (dryRun || error !== 'network') return addingErrorText(error)
    // Without an answer, some entries may have been added.
    const { education = [], languages = [] } = draft.profile.value ?? {}
    // Names only the groups that were sent: two past jobs, no education and one language give the
    // labels for experience and languages.
    const sent = [
      ...(draft.past.value.length ? [t('Опыт работы')] : []),
      ...(education.length ? [t('Образование')] : []),
      ...(languages.length ? [t('Языки')] : []),
    ]
    return unknownText(sent)
  }

  return { canAdd: add !== null, adding, result, addToLinkedIn }
}
