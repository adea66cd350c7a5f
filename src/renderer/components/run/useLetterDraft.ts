import { computed, reactive, ref, watch } from 'vue'
import type { SidecarClient } from '@/lib/SidecarClient'
import { type Letter, useRunStore } from '@/stores/run'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'

interface Options<Mode extends string> {
  /** Identifies the board or account of the letter; undefined while it isn't known. */
  key: () => string | undefined
  /** The letter that the sidecar has stored; undefined until it has been read. */
  stored: () => Letter<Mode> | undefined
  firstMode: Mode
}

interface Save<Mode extends string> {
  /** Saves the letter in the sidecar and updates what `stored` returns. */
  send: (client: SidecarClient, letter: Letter<Mode>) => Promise<void>
  failure: string
}

export const isSameLetter = (one: Letter, other: Letter) => one.mode === other.mode && one.text === other.text

/** State of a cover letter form. Unsaved edits are kept in the run store, so they survive leaving the page. */
export function useLetterDraft<Mode extends string>({ key, stored, firstMode }: Options<Mode>) {
  const store = useRunStore()
  const toast = useToast()
  const drafts = store.letterDrafts as Map<string, Letter<Mode>>

  const draft = computed(() => drafts.get(key() ?? ''))
  const letter = computed(() => draft.value ?? stored() ?? { mode: firstMode, text: '' })
  const saving = ref(false)

  function edit(change: Partial<Letter<Mode>>): void {
    const owner = key()
    if (owner !== undefined) drafts.set(owner, { ...letter.value, ...change })
  }
  const mode = computed({ get: () => letter.value.mode, set: (mode) => edit({ mode }) })
  const text = computed({ get: () => letter.value.text, set: (text) => edit({ text }) })

  const dirty = computed(() => draft.value !== undefined)
  const ready = computed(() => mode.value !== 'fixed' || text.value.trim() !== '')

  // Drops a draft that equals the stored letter. During a save, the stored letter is about to change.
  watch(
    [draft, stored, saving],
    ([edited, saved, isSaving]) => {
      if (!isSaving && edited && saved && isSameLetter(edited, saved)) drafts.delete(key()!)
    },
    { immediate: true, flush: 'sync' },
  )

  let underWay: Promise<boolean> | null = null

  /** Returns true when the letter was saved. On a failure it shows a message and returns false. */
  async function save(how: Save<Mode>): Promise<boolean> {
    // A start saves the letter, too, perhaps right after the user has pressed the letter's own button.
    if (underWay) {
      const isSaved = await underWay
      if (!isSaved || !dirty.value) return isSaved
    }
    underWay = sendDraft(how)
    return underWay.finally(() => (underWay = null))
  }

  async function sendDraft({ send, failure }: Save<Mode>): Promise<boolean> {
    if (!ready.value) {
      toast.error(t('Введи текст сопроводительного письма.'))
      return false
    }
    const owner = key()
    const edited = draft.value
    const sent = { mode: mode.value, text: mode.value === 'fixed' ? text.value.trim() : '' }
    saving.value = true
    try {
      const client = await store.init()
      if (!client) return false
      await send(client, sent)
      // Keeps the draft if the user has changed it during the save.
      if (owner !== undefined && drafts.get(owner) === edited) drafts.delete(owner)
      return true
    } catch {
      toast.error(failure)
      return false
    } finally {
      saving.value = false
    }
  }

  return reactive({ mode, text, saving, dirty, ready, save })
}
