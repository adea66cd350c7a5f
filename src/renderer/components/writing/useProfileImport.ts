import { ref } from 'vue'
import type { SidecarClient } from '@/lib/SidecarClient'
import { writingInputError } from '@/lib/writingContent'
import { explain, writingErrorText } from '@/lib/writingErrors'
import { t } from '@shared/i18n'
import type { OpenDraft } from './useOpenDraft'

/**
 * Adds the text of the user's LinkedIn profile to the facts of the open document. `whenFree` calls a function as soon as
 * no other operation could undo its change.
 */
export function useProfileImport(
  client: () => Promise<SidecarClient>,
  open: OpenDraft,
  whenFree: (change: () => void) => void,
) {
  const importing = ref(false)

  async function importProfile(): Promise<void> {
    if (importing.value || !open.draft.value || !open.checkOwner()) return
    const isSameDocument = open.captureDocument()
    importing.value = true
    try {
      const answer = await (await client()).scrapeLinkedInProfile()
      if (!isSameDocument()) return
      const { text } = answer
      if (answer.ok && text) {
        whenFree(() => {
          if (isSameDocument()) addSource(text)
        })
      } else {
        open.report(
          writingErrorText(answer.error || 'empty') ??
            'Подключите LinkedIn на главной странице или добавьте факты вручную.',
        )
      }
    } catch (failure) {
      if (isSameDocument()) open.report(explain(failure))
    } finally {
      importing.value = false
    }
  }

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
