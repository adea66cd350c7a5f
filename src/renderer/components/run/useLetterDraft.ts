import { computed, reactive, ref, watch } from 'vue'
import type { SidecarClient } from '@/lib/SidecarClient'
import { type Letter, useRunStore } from '@/stores/run'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'

interface Options<Mode extends string> {
  /** Names the board or account whose letter it is; undefined as long as that isn't known. */
  key: () => string | undefined
  /** What the sidecar has stored; undefined until that has been read. */
  stored: () => Letter<Mode> | undefined
  firstMode: Mode
}

interface Save<Mode extends string> {
  /** Writes the letter, and changes what `stored` returns. */
  send: (client: SidecarClient, letter: Letter<Mode>) => Promise<void>
  failure: string
}

const isSame = (one: Letter, other: Letter) => one.mode === other.mode && one.text === other.text

/** The form of a cover letter. What the user edits stays in the run store's memory until it is saved. */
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

  // An edit that was taken back is none.
  watch(
    [draft, stored],
    ([edited, saved]) => {
      if (edited && saved && isSame(edited, saved)) drafts.delete(key()!)
    },
    { immediate: true, flush: 'sync' },
  )

  /** Returns true when the letter is stored; otherwise the user has been told why not. */
  async function save({ send, failure }: Save<Mode>): Promise<boolean> {
    if (saving.value) return false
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
      // What was typed meanwhile stays.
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
