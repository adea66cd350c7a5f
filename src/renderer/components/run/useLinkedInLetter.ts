/*
 * Reads and saves the LinkedIn cover letter and keeps the last known stored version, over which
 * useLetterDraft lays unsaved edits. A load and a successful save both end in takeStored, which
 * also updates the run store's flag for this board. Starting a save cancels a load under way, so
 * an older answer can't replace the newer letter.
 */
import { shallowRef } from 'vue'
import { carryOut } from '@/lib/sidecar/carryOut'
import type { LinkedInCoverSettings } from '@/lib/SidecarClient'
import { type Letter, useRunStore } from '@/stores/run'
import { useLatest } from '@shared/composables/useLatest'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { isSameLetter, useLetterDraft } from './useLetterDraft'

type Mode = LinkedInCoverSettings['mode']

/**
 * 'ai' is missing because letterOf falls back to it. The element type `unknown` lets `includes`
 * take any value from the sidecar.
 */
const MODES: readonly unknown[] = ['fixed', 'off'] satisfies Mode[]

/**
 * Tolerates incomplete answers: an unknown or missing mode becomes 'ai', and a text that isn't a
 * string becomes empty.
 */
const letterOf = ({ mode, fixed_cover_letter: text }: Partial<LinkedInCoverSettings>): Letter<Mode> => ({
  mode: MODES.includes(mode) ? mode! : 'ai',
  text: typeof text === 'string' ? text : '',
})

/** The cover letter settings for LinkedIn. */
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

  async function readLetter(): Promise<Letter<Mode>> {
    const client = await store.init()
    // Throwing keeps a missing client from looking like a stored letter: a load then leaves the
    // form alone.
    if (!client) throw new Error('no sidecar')
    return letterOf(await client.linkedinCoverLetter())
  }

  function takeStored(value: Letter<Mode>): void {
    stored.value = value
    store.boardLetters.linkedin = value.mode !== 'off'
  }

  /** A failed read is ignored and leaves the form as it is. */
  async function loadLinkedinCoverSettings(): Promise<void> {
    const isCurrent = latest.begin()
    try {
      const read = await readLetter()
      if (isCurrent()) takeStored(read)
    } catch {
      // A start saves an edited letter first and reports a failure then.
    }
  }

  async function saveLinkedinCoverSettings(showSuccess = true): Promise<boolean> {
    const saved = await letter.save({
      send: async (client, sent) => {
        // A read that started before this save would show the old letter.
        latest.cancel()
        // The second callback reads the letter again and tells whether the sidecar already holds
        // what was sent.
        await carryOut(
          () => client.saveLinkedinCoverLetter({ mode: sent.mode, fixed_cover_letter: sent.text }),
          async () => isSameLetter(await readLetter(), sent),
        )
        // Reached only if carryOut didn't throw. After a failure the old stored letter and the
        // draft both stay.
        takeStored(sent)
      },
      failure: t('Не удалось сохранить настройку письма.'),
    })
    if (saved && showSuccess) toast.success(t('Настройка письма LinkedIn сохранена.'))
    return saved
  }

  return { letter, loadLinkedinCoverSettings, saveLinkedinCoverSettings }
}
