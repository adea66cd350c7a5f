import { reactive, readonly, ref, watch } from 'vue'
import { api } from '@shared/api'
import { useHhSwitch } from '@shared/composables/useHhSwitch'
import { useLatest } from '@shared/composables/useLatest'
import { useReplacedText } from '@shared/composables/useReplacedText'
import { t } from '@shared/i18n'
import { failureText } from '@shared/lib/failureText'
import { requireHhAccount } from '@shared/lib/requireHhAccount'

interface Letter {
  /** The text in the form. */
  get: () => string
  set: (text: string) => void
  /** Applications carry the user's own letter. Otherwise nothing changes its text. */
  isUsed: () => boolean
  /** In which language the AI writes it; without one, the saved language counts. */
  language?: () => string | null | undefined
}

/**
 * The user's own cover letter in a form of settings: they write it, or the AI does from the active HH account's resume.
 * A text that something else has replaced can be brought back.
 */
export function useOwnLetter({ get, set, isUsed, language }: Letter) {
  const requests = useLatest()
  const generating = ref(false)
  const error = ref('')
  const { restorable, replace, restore } = useReplacedText(get, set)

  // An error about a missing letter, or a failed attempt to write one, doesn't matter once there is a letter.
  watch(get, (text) => {
    if (text.trim()) error.value = ''
  })

  /** Has the AI write the letter, which takes up to two minutes. */
  async function generate(): Promise<void> {
    if (generating.value) return
    const isCurrent = requests.begin()
    const before = get()
    const fallback = t('Ошибка генерации')
    generating.value = true
    error.value = ''
    try {
      await requireHhAccount()
      const { letter } = await api.generateFixedCoverLetter(null, null, null, language?.() ?? undefined)
      if (!isCurrent() || !isUsed()) return
      if (!letter) throw new Error(fallback)
      if (get() === before) replace(letter)
      else error.value = t('Пока письмо писалось, текст изменился — оставили твой вариант.')
    } catch (failure) {
      if (isCurrent() && isUsed()) error.value = failureText(failure, fallback)
    } finally {
      if (isCurrent()) generating.value = false
    }
  }

  /** Forgets a letter that is being written, for example since the form closes. */
  function cancel(): void {
    requests.cancel()
    generating.value = false
    error.value = ''
  }

  // The letter comes from the resume of one account.
  useHhSwitch(cancel)

  return reactive({
    generating: readonly(generating),
    error: readonly(error),
    /** Says at the field why the form can't be saved, until there is a letter. */
    refuse: (reason: string) => (error.value = reason),
    generate,
    cancel,
    replace,
    restorable,
    restore,
  })
}

export type OwnLetter = ReturnType<typeof useOwnLetter>
