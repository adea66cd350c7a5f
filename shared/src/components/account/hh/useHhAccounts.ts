import { computed, reactive, readonly, ref, watch } from 'vue'
import { api, type HhSession } from '@shared/api'
import { useLoad } from '@shared/composables/useLoad'
import { readNamingAccount } from '@shared/lib/activeHhAccount'
import { failureText } from '@shared/lib/failureText'

export const HH_LABEL_MAX = 50

export type HhAccounts = ReturnType<typeof useHhAccounts>

/** A change that the server is carrying out. */
export interface HhAccountChange {
  action: 'switch' | 'unlink'
  /** The account's id. */
  id: number
}

interface Change {
  /** The account's id. */
  id: number
  send: () => Promise<unknown>
  /** Returns the list as it is after the change. */
  apply: (list: readonly HhSession[]) => HhSession[]
  /** Whether a list from the server already has the change. */
  isDone: (list: readonly HhSession[]) => boolean
  /** The error's text when the failure has none. */
  fallback: string
}

/** The user's HH accounts as the server lists them, and what can be changed about them. */
export function useHhAccounts() {
  const list = useLoad(
    () =>
      readNamingAccount(api.getHhSessions, (accounts) => accounts.find((one) => one.is_active)?.id ?? null),
    (failure) => failureText(failure, 'Ошибка загрузки'),
  )
  /**
   * In the server's order; null while the list is not known. An empty list doesn't count after a failed load: the first
   * account may have been linked since.
   */
  const sessions = computed(() => (list.error && !list.data?.length ? null : list.data))
  const error = ref('')
  /** The account whose change failed: the error is shown there. Null when it is about the list. */
  const failedId = ref<number | null>(null)
  /** One at a time: a second switch could be carried out before the first. */
  const changing = ref<HhAccountChange | null>(null)
  /** The ids of the accounts whose new names are being saved. */
  const renaming = reactive(new Set<number>())

  // The message of a failed load goes with the next one.
  watch(
    () => list.error,
    (now, before) => {
      if (!now && error.value !== before) return
      error.value = now
      failedId.value = null
    },
    { flush: 'sync' },
  )

  async function load(): Promise<void> {
    error.value = ''
    await list.load()
  }

  /** Loads in the background: the page keeps what it shows, also when that fails. */
  async function refresh(): Promise<void> {
    if (!list.loading) await list.refresh()
  }

  /** Sends a change, and shows it in the list once the server has accepted it. */
  async function change({ id, send, apply, isDone, fallback }: Change): Promise<void> {
    try {
      await send()
      list.update(apply)
      error.value = ''
    } catch (failure) {
      error.value = failureText(failure, fallback)
      failedId.value = id
      // Perhaps the server has made the change, and only its answer was lost.
      await refresh()
      if (sessions.value && isDone(sessions.value)) error.value = ''
    }
  }

  async function rename(id: number, text: string): Promise<void> {
    const label = text.trim().slice(0, HH_LABEL_MAX)
    renaming.add(id)
    await change({
      id,
      send: () => api.updateHhSessionLabel(id, label),
      apply: (list) => list.map((session) => (session.id === id ? { ...session, label } : session)),
      isDone: (list) => list.some((session) => session.id === id && (session.label ?? '') === label),
      fallback: 'Ошибка сохранения названия',
    })
    renaming.delete(id)
  }

  async function activate(id: number): Promise<void> {
    if (changing.value) return
    changing.value = { action: 'switch', id }
    await change({
      id,
      send: () => api.activateHhSession(id),
      apply: (list) => list.map((session) => ({ ...session, is_active: session.id === id })),
      isDone: (list) => list.some((session) => session.id === id && session.is_active),
      fallback: 'Ошибка переключения',
    })
    changing.value = null
  }

  async function remove(id: number): Promise<void> {
    if (changing.value) return
    changing.value = { action: 'unlink', id }
    await change({
      id,
      send: () => api.deleteHhSession(id),
      apply: (list) => list.filter((session) => session.id !== id),
      isDone: (list) => list.every((session) => session.id !== id),
      fallback: 'Ошибка удаления',
    })
    // Without its active account, the server may have activated another one.
    await refresh()
    changing.value = null
  }

  return reactive({
    sessions,
    loading: computed(() => list.loading),
    error: readonly(error),
    forgetError: () => (error.value = ''),
    failedId,
    changing,
    renaming,
    load,
    refresh,
    rename,
    activate,
    remove,
  })
}
