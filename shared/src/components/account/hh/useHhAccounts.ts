import { computed, reactive, ref } from 'vue'
import { api, type HhSession } from '@shared/api'
import { useLoad } from '@shared/composables/useLoad'
import { failureText } from '@shared/lib/failureText'
import { notifyServerStateEvent } from '@shared/lib/serverStateBus'

export const HH_LABEL_MAX = 50

export type HhAccounts = ReturnType<typeof useHhAccounts>

/** The HH accounts that the server keeps for the user. */
export function useHhAccounts() {
  const list = useLoad(
    async (): Promise<readonly HhSession[]> => (await api.getHhSessions()).items ?? [],
    (failure) => failureText(failure, 'Ошибка загрузки'),
  )
  const error = ref('')
  const removingDuplicateId = ref<number | null>(null)

  async function load(): Promise<void> {
    error.value = ''
    await list.load()
    error.value ||= list.error
  }

  /** Changes the list here once the server has agreed; true when it did. */
  async function change(
    call: () => Promise<unknown>,
    take: (list: readonly HhSession[]) => HhSession[],
    fallback: string,
  ): Promise<boolean> {
    try {
      await call()
      list.update(take)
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

  const activeId = () => list.data?.find((session) => session.is_active)?.id

  async function activate(id: number): Promise<void> {
    const before = activeId()
    const switched = await change(
      () => api.activateHhSession(id),
      (list) => list.map((session) => ({ ...session, is_active: session.id === id })),
      'Ошибка переключения',
    )
    if (switched) return
    // The answer may have been lost on its way back: what holds now is the server's word.
    await list.refresh()
    if (activeId() !== before) notifyServerStateEvent('hh-session-switched')
  }

  async function remove(id: number): Promise<void> {
    await change(
      () => api.deleteHhSession(id),
      (list) => list.filter((session) => session.id !== id),
      'Ошибка удаления',
    )
    await list.refresh()
  }

  /** The same HH account linked a second time goes without a question: nothing is lost with it. */
  async function removeDuplicate(id: number): Promise<void> {
    if (removingDuplicateId.value !== null) return
    removingDuplicateId.value = id
    await remove(id)
    removingDuplicateId.value = null
  }

  return reactive({
    /** In the server's order; null until the list has loaded. */
    sessions: computed(() => list.data),
    loading: computed(() => list.loading),
    error,
    removingDuplicateId,
    load,
    refresh: list.refresh,
    rename,
    activate,
    remove,
    removeDuplicate,
  })
}
