import { inject, onScopeDispose, ref, shallowRef } from 'vue'
import { sendsUserAway } from '@shared/components/linkedinProfile/useWaitingState'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { LINKEDIN_ENTRIES_ADDER, type LinkedInProfileAddResult } from '@shared/lib/profileTools'
import { sessionEpoch } from '@shared/lib/serverStateBus'
import { entriesErrorText, profileErrorText } from './importErrors'
import type { ProfileDraft } from './useProfileDraft'

/** Adds earlier jobs, education and languages to the LinkedIn profile, or only tries LinkedIn's forms out. */
export function useEntryWrites(draft: ProfileDraft) {
  const add = inject(LINKEDIN_ENTRIES_ADDER, null)
  const toast = useToast()
  /** Which of the two is under way. */
  const adding = ref<'write' | 'check' | null>(null)
  const result = shallowRef<(LinkedInProfileAddResult & { isUnknown: boolean }) | null>(null)
  let isLeft = false
  onScopeDispose(() => (isLeft = true))

  async function addToLinkedIn(dryRun: boolean): Promise<void> {
    const profile = draft.profile.value
    if (!add || !profile || adding.value) return
    const session = sessionEpoch.value
    adding.value = dryRun ? 'check' : 'write'
    result.value = null
    try {
      const answer = await add({
        confirmed: true,
        dry_run: dryRun,
        experience: draft.past.value,
        education: profile.education,
        languages: profile.languages,
      })
      if (session !== sessionEpoch.value) return
      // Without an answer, some entries may have been added.
      result.value = { ...answer, isUnknown: !dryRun && answer.error === 'network' }
      draft.isWaiting.value = sendsUserAway(answer.error)
      if (isLeft && !dryRun && answer.added?.length)
        toast.success(t('Профиль обновлён: {p0}', { p0: answer.added.join('; ') }))
      if (!answer.ok)
        toast.error(
          entriesErrorText(answer.error) ??
            profileErrorText(answer.error || 'network') ??
            t('Не удалось дописать записи в профиль.'),
        )
    } catch {
      toast.error(profileErrorText('network')!)
    } finally {
      adding.value = null
    }
  }

  return { canAdd: add !== null, adding, result, addToLinkedIn }
}
