import { shallowRef } from 'vue'
import type { LinkedInCoverSettings } from '@/lib/SidecarClient'
import { type Letter, useRunStore } from '@/stores/run'
import { useLatest } from '@shared/composables/useLatest'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { useLetterDraft } from './useLetterDraft'

type Mode = LinkedInCoverSettings['mode']

const MODES: readonly unknown[] = ['fixed', 'off'] satisfies Mode[]

const letterOf = ({ mode, fixed_cover_letter: text }: Partial<LinkedInCoverSettings>): Letter<Mode> => ({
  mode: MODES.includes(mode) ? mode! : 'ai',
  text: typeof text === 'string' ? text : '',
})

/** How LinkedIn applications get their cover letter. */
export function useLinkedInLetter() {
  const store = useRunStore()
  const toast = useToast()
  const latest = useLatest()

  const stored = shallowRef<Letter<Mode>>()
  const letter = useLetterDraft<Mode>({
    key: () => 'linkedin',
    stored: () => stored.value,
    firstMode: 'ai',
  })

  function takeStored(value: Letter<Mode>): void {
    stored.value = value
    store.boardLetters.linkedin = value.mode !== 'off'
  }

  /** A letter that can't be read leaves the form as it is. */
  async function loadLinkedinCoverSettings(): Promise<void> {
    const isCurrent = latest.begin()
    try {
      const client = await store.init()
      const settings = await client?.linkedinCoverLetter()
      if (settings && isCurrent()) takeStored(letterOf(settings))
    } catch {
      // The start saves the letter when it was edited, and tells what fails then.
    }
  }

  async function saveLinkedinCoverSettings(showSuccess = true): Promise<boolean> {
    const saved = await letter.save({
      send: async (client, sent) => {
        // An answer to an earlier read must not undo what is stored now.
        latest.cancel()
        await client.saveLinkedinCoverLetter({ mode: sent.mode, fixed_cover_letter: sent.text })
        takeStored(sent)
      },
      failure: t('Не удалось сохранить настройку письма.'),
    })
    if (saved && showSuccess) toast.success(t('Настройка письма LinkedIn сохранена.'))
    return saved
  }

  return { letter, loadLinkedinCoverSettings, saveLinkedinCoverSettings }
}
