import { reactive, ref, shallowRef } from 'vue'
import { api, type HhSession } from '@shared/api'
import { useLatest } from '@shared/composables/useLatest'
import { failureText } from '@shared/lib/failureText'
import { notifyServerStateEvent } from '@shared/lib/serverStateBus'

export const HH_LABEL_MAX = 50

export type HhAccounts = ReturnType<typeof useHhAccounts>

/** The HH accounts that the server keeps for the user. */
export function useHhAccounts() {
  const latest = useLatest()
  /** In the server's order; none until the list was read once. */
  const sessions = shallowRef<readonly HhSession[] | null>(null)
  const loading = ref(true)
  const error = ref('')
  const removingDuplicateId = ref<number | null>(null)
  let changes = 0

  /** A list that was asked for before a change would undo it: it is asked for again. */
  async function read(): Promise<void> {
    const isCurrent = latest.begin()
    let items: HhSession[] | undefined
    let seen: number
    do {
      seen = changes
      ;({ items } = await api.getHhSessions())
    } while (isCurrent() && seen !== changes)
    if (isCurrent()) sessions.value = items ?? []
  }

  async function load(): Promise<void> {
    loading.value = true
    error.value = ''
    try {
      await read()
    } catch (failure) {
      error.value = failureText(failure, 'Ошибка загрузки')
    } finally {
      loading.value = false
    }
  }

  /** In the background: the page stays as it is until there is an answer, and without one. */
  async function refresh(): Promise<void> {
    if (!loading.value) await read().catch(() => {})
  }

  /** Changes the list here once the server has agreed; true when it did. */
  async function change(
    call: () => Promise<unknown>,
    take: (list: readonly HhSession[]) => HhSession[],
    fallback: string,
  ): Promise<boolean> {
    try {
      await call()
      changes++
      sessions.value = take(sessions.value ?? [])
      return true
    } catch (failure) {
      error.value = failureText(failure, fallback)
      return false
    }
  }

  async function rename(id: number, text: string): Promise<void> {
    const label = text.trim().slice(0, HH_LABEL_MAX)
    await change(
      () => api.updateHhSessionLabel(id, label),
      (list) => list.map((session) => (session.id === id ? { ...session, label } : session)),
      'Ошибка сохранения названия',
    )
  }

  const activeId = () => sessions.value?.find((session) => session.is_active)?.id

  async function activate(id: number): Promise<void> {
    const before = activeId()
    const switched = await change(
      () => api.activateHhSession(id),
      (list) => list.map((session) => ({ ...session, is_active: session.id === id })),
      'Ошибка переключения',
    )
    if (switched) return
    // The answer may have been lost on its way back: what holds now is the server's word.
    await refresh()
    if (activeId() !== before) notifyServerStateEvent('hh-session-switched')
  }

  async function remove(id: number): Promise<void> {
    await change(
      () => api.deleteHhSession(id),
      (list) => list.filter((session) => session.id !== id),
      'Ошибка удаления',
    )
    await refresh()
  }

  /** The same HH account linked a second time goes without a question: nothing is lost with it. */
  async function removeDuplicate(id: number): Promise<void> {
    if (removingDuplicateId.value !== null) return
    removingDuplicateId.value = id
    await remove(id)
    removingDuplicateId.value = null
  }

  return reactive({
    sessions,
    loading,
    error,
    removingDuplicateId,
    load,
    refresh,
    rename,
    activate,
    remove,
    removeDuplicate,
  })
}
