import { ref, shallowRef } from 'vue'
import { useRouter } from 'vue-router'
import { isAuthenticated, logout } from '@/auth'
import { isTasksUnfinished } from '@/lib/SidecarClient'
import { prepareWritingLogout } from '@/lib/writingLeaveGuard'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { askToLeave, leaveWithoutQuestion } from '@shared/lib/leaveQuestion'
import { hasDrafts } from '@shared/lib/unloadWarning'

/** The sign-out that the user asks for. Pages with unsaved changes ask for a confirmation first. */
export function useSignOut() {
  const router = useRouter()
  const toast = useToast()
  /** The sign-out is running, after any confirmation. */
  const leaving = ref(false)
  /** Answers the question whether unsaved drafts may be lost. Null while it isn't asked. */
  const answerLoss = shallowRef<((lose: boolean) => void) | null>(null)
  let started = false

  async function mayLoseDrafts(): Promise<boolean> {
    if (!hasDrafts()) return true
    const lose = await new Promise<boolean>((resolve) => (answerLoss.value = resolve))
    answerLoss.value = null
    return lose
  }

  async function signOut() {
    if (started) return
    started = true
    try {
      if (!(await askToLeave()) || !(await mayLoseDrafts())) return
      leaving.value = true
      if (!(await prepareWritingLogout())) {
        toast.error(
          t('Черновик не сохранён. Повторите сохранение или сохраните отдельную копию перед выходом.'),
        )
        return
      }
      await logout()
    } catch (error) {
      toast.error(refusal(error))
      // Only the last step failed: the host still stores the token, and the next start would be signed in.
      if (!isAuthenticated()) await window.desktop?.clearToken().catch(() => {})
    } finally {
      started = leaving.value = false
    }
    if (!isAuthenticated()) await leaveWithoutQuestion(() => router.replace('/login'))
  }

  return { leaving, answerLoss, signOut }
}

function refusal(error: unknown): string {
  return isTasksUnfinished(error)
    ? t('Сначала заверши или отмени задачи.')
    : t('Не удалось выйти из аккаунта. Попробуй ещё раз.')
}
