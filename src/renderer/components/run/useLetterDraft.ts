import { computed, reactive, type Ref, ref, shallowRef } from 'vue'
import type { SidecarClient } from '@/lib/SidecarClient'
import { useRunStore } from '@/stores/run'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'

export interface Letter<Mode extends string> {
  mode: Mode
  /** The user's own letter; it goes with the mode "fixed". */
  text: string
}

interface Save<Mode extends string> {
  send: (client: SidecarClient, letter: Letter<Mode>) => Promise<void>
  failure: string
  /** Whether the form still shows the letter that was saved. */
  isShown?: () => boolean
}

/** How cover letters are written, as it is being edited beside what is stored. */
export function useLetterDraft<Mode extends string>(first: Mode) {
  const store = useRunStore()
  const toast = useToast()

  const mode = ref(first) as Ref<Mode>
  const text = ref('')
  const stored = shallowRef({ mode: mode.value, text: '' })
  const saving = ref(false)

  const dirty = computed(() => mode.value !== stored.value.mode || text.value !== stored.value.text)
  const ready = computed(() => mode.value !== 'fixed' || text.value.trim() !== '')

  /**
   * For an answer that takes time: call the result with what is stored then. An edit made meanwhile stays and is
   * compared with it.
   */
  function expectStored(): (letter: Letter<Mode>) => void {
    const asked = { mode: mode.value, text: text.value }
    return (letter) => {
      const edited = mode.value !== asked.mode || text.value !== asked.text
      stored.value = letter
      if (!edited) show(letter)
    }
  }

  /** Lays what is stored over the form, edits included. */
  function show(letter: Letter<Mode>): void {
    stored.value = letter
    mode.value = letter.mode
    text.value = letter.text
  }

  /** Gives true when the letter is stored; otherwise the user has been told why not. */
  async function save({ send, failure, isShown = () => true }: Save<Mode>): Promise<boolean> {
    if (saving.value) return false
    if (!ready.value) {
      toast.error(t('Введи текст сопроводительного письма.'))
      return false
    }
    const letter = { mode: mode.value, text: mode.value === 'fixed' ? text.value.trim() : '' }
    const takeOver = expectStored()
    saving.value = true
    try {
      const client = await store.init()
      if (!client) return false
      await send(client, letter)
      if (isShown()) takeOver(letter)
      return true
    } catch {
      toast.error(failure)
      return false
    } finally {
      saving.value = false
    }
  }

  return reactive({ mode, text, saving, dirty, ready, expectStored, show, save })
}
