import { computed, onMounted, onScopeDispose, reactive, watch } from 'vue'
import { api, type ResumeHistorySnapshot } from '@shared/api'
import { useLatest } from '@shared/composables/useLatest'
import { useLoad } from '@shared/composables/useLoad'
import { useMinuteClock } from '@shared/composables/useMinuteClock'
import { t } from '@shared/i18n'
import { failureText } from '@shared/lib/failureText'
import { HhAccountChanged, requireHhAccount } from '@shared/lib/requireHhAccount'
import { resumeRevision, resumeRollbacks } from '@shared/lib/resumeRevision'
import { resumesQuery } from '@shared/lib/serverQueries'
import { onServerStateEvent } from '@shared/lib/serverStateBus'

type Id = ResumeHistorySnapshot['id']

/** The server refuses later rollbacks. */
const ROLLBACK_LIMIT_MS = 24 * 60 * 60 * 1000

/** Rollbacks go on while their user looks at another page, which is why the window knows them, not the page. */
const rollbacks = reactive({
  /** The edit that is being rolled back. */
  current: null as Id | null,
  /** Why the last one has failed. */
  error: '',
  /** When edits were rolled back, for lists that are older than that. */
  done: new Map<Id, string>(),
})
const latest = useLatest()
onServerStateEvent((event) => {
  if (event !== 'session-reset' && event !== 'hh-session-switched') return
  latest.cancel()
  rollbacks.current = null
  rollbacks.error = ''
  rollbacks.done.clear()
})

const readEdits = async () => (await api.resumeHistory()).snapshots ?? []

async function doRestore(id: Id): Promise<void> {
  if (rollbacks.current !== null) return
  const isCurrent = latest.begin()
  rollbacks.current = id
  rollbacks.error = ''
  try {
    // The request doesn't name the resume, and another account may have an edit with this id.
    await requireHhAccount()
  } catch (failure) {
    // After a switch the list is loading anew, and shows this message.
    if (isCurrent() || failure instanceof HhAccountChanged) {
      rollbacks.error = failureText(failure, t('Ошибка отката'))
    }
    if (isCurrent()) rollbacks.current = null
    return
  }
  const error = await rollBack(id)
  if (!isCurrent()) return
  rollbacks.current = null
  rollbacks.error = error
  // The title, which other pages show, may be the old one again.
  resumesQuery.invalidate()
  if (error) return
  rollbacks.done.set(id, new Date().toISOString())
  resumeRollbacks.value++
}

/** Returns why an edit couldn't be rolled back, or an empty text if it was. */
async function rollBack(id: Id): Promise<string> {
  try {
    const { ok, error, message } = await api.resumeHistoryRestore(id)
    return ok ? '' : error || message || t('Не удалось откатить правку — попробуй ещё раз')
  } catch (failure) {
    // The answer may have been lost after the server had done it.
    const edits = await readEdits().catch(() => [])
    const isRestored = edits.some((edit) => edit.id === id && edit.restored_at)
    return isRestored ? '' : failureText(failure, t('Ошибка отката'))
  }
}

/** The edits of the user's HH resume, which can be rolled back for a day: the server keeps the resume from before. */
export function useAppliedEdits() {
  const now = useMinuteClock()
  const history = useLoad(readEdits, (failure) => failureText(failure, t('Не удалось загрузить историю')), {
    perHhAccount: true,
  })
  const edits = computed(() =>
    (history.data ?? []).map((edit) => {
      const restored_at = edit.restored_at || rollbacks.done.get(edit.id)
      const isLate = now.value - Date.parse(edit.created_at) > ROLLBACK_LIMIT_MS
      return { ...edit, restored_at, canRestore: !restored_at && !isLate }
    }),
  )

  onMounted(history.load)
  // Whoever looks here while edits are being applied sees them arrive.
  watch(resumeRevision, () => history.refresh())
  // It was told.
  onScopeDispose(() => (rollbacks.error = ''))

  return reactive({
    history,
    edits,
    restoring: computed(() => rollbacks.current),
    restoreError: computed(() => rollbacks.error),
    doRestore,
  })
}
