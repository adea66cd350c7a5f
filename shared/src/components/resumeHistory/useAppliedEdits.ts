import { onMounted, reactive, readonly, ref, watch } from 'vue'
import { api, type ResumeHistorySnapshot } from '@shared/api'
import { useLoad } from '@shared/composables/useLoad'
import { t } from '@shared/i18n'
import { failureText } from '@shared/lib/failureText'
import { resumeRevision } from '@shared/lib/resumeRevision'
import { resumesQuery } from '@shared/lib/serverQueries'

type Id = ResumeHistorySnapshot['id']

/** The edits of the user's HH resume, each of which can be rolled back: the server keeps the resume from before it. */
export function useAppliedEdits() {
  const restoring = ref<Id | null>(null)
  const restoreError = ref('')

  const history = useLoad(
    async () => (await api.resumeHistory()).snapshots ?? [],
    (failure) => failureText(failure, t('Не удалось загрузить историю')),
    { perHhAccount: true },
  )

  async function doRestore(id: Id): Promise<void> {
    if (restoring.value !== null) return
    restoring.value = id
    restoreError.value = ''
    try {
      const { ok, error, message } = await api.resumeHistoryRestore(id)
      if (!ok) throw new Error(error || message || t('Не удалось откатить правку — попробуй ещё раз'))
      markRestored(id)
    } catch (failure) {
      // The answer may have been lost after the server had done it.
      await history.refresh()
      const isRestored = history.data?.some((edit) => edit.id === id && edit.restored_at)
      if (!isRestored) restoreError.value = failureText(failure, t('Ошибка отката'))
    } finally {
      restoring.value = null
      // The title, which other pages show, may be the old one again.
      resumesQuery.invalidate()
    }
  }

  function markRestored(id: Id): void {
    const restored_at = new Date().toISOString()
    history.update((edits) => edits.map((edit) => (edit.id === id ? { ...edit, restored_at } : edit)))
  }

  onMounted(history.load)
  // Whoever looks here while edits are being applied sees them arrive.
  watch(resumeRevision, () => history.refresh())

  return reactive({
    history,
    restoring: readonly(restoring),
    restoreError: readonly(restoreError),
    doRestore,
  })
}
