import { computed, watch } from 'vue'
import type { SidecarClient } from '@/lib/SidecarClient'
import { editUnfinishedWriting, isProfileBeingRead, unfinishedWriting } from '@/lib/unfinishedWriting'
import { writingInputError } from '@/lib/writingContent'
import { explain, writingErrorCode, writingErrorText } from '@/lib/writingErrors'
import { t } from '@shared/i18n'
import type { OpenDraft } from './useOpenDraft'

/**
 * Adds the text of the user's LinkedIn profile to the facts in a document. Reading the profile takes a while. If the
 * user opens another document or leaves the page meanwhile, the text is added when the first document is opened again.
 * `whenFree` has to call the given function as soon as no other operation is changing the document.
 */
export function useProfileImport(
  client: () => Promise<SidecarClient>,
  open: OpenDraft,
  whenFree: (change: () => void) => void,
) {
  const importing = computed(isProfileBeingRead)

  async function importProfile(): Promise<void> {
    if (importing.value || !open.draft.value || !open.checkOwner()) return
    const unfinished = editUnfinishedWriting(open.draft.value.id)
    const fail = (problem: string) => {
      unfinished.profile = null
      if (unfinishedWriting(open.draft.value?.id) === unfinished) open.report(problem)
    }
    unfinished.profile = 'reading'
    try {
      const { ok, text, error } = await (await client()).scrapeLinkedInProfile()
      if (ok && text) unfinished.profile = { text }
      else
        fail(
          writingErrorText(error || 'empty') ??
            'Подключите LinkedIn на главной странице или добавьте факты вручную.',
        )
    } catch (failure) {
      fail(writingErrorText(writingErrorCode(failure)) ?? explain('empty'))
    }
  }

  function takeProfile(): void {
    const { id = '' } = open.draft.value ?? {}
    const profile = unfinishedWriting(id)?.profile
    if (!profile || profile === 'reading') return
    editUnfinishedWriting(id).profile = null
    addSource(profile.text)
  }
  watch(
    () => unfinishedWriting(open.draft.value?.id)?.profile,
    () => whenFree(takeProfile),
    { flush: 'sync' },
  )

  function addSource(text: string): void {
    const content = open.draft.value
    if (!content) return
    const label = t('Мой профиль LinkedIn')
    const sources = [...content.sources, { id: crypto.randomUUID(), kind: 'linkedin_profile', label, text }]
    const problem = writingInputError({ ...content, sources })
    if (problem) open.report(problem)
    else open.update({ sources })
  }

  return { importing, importProfile }
}
