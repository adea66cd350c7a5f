import { ref } from 'vue'
import { useRouter } from 'vue-router'
import { isAuthenticated, logout } from '@/auth'
import { isTasksUnfinished } from '@/lib/SidecarClient'
import { prepareWritingLogout } from '@/lib/writingLeaveGuard'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { askToLeave, leaveWithoutQuestion } from '@shared/lib/leaveQuestion'

/** Signing out by the user's own wish: unsaved work is asked about first, and nothing holds the way afterwards. */
export function useSignOut() {
  const router = useRouter()
  const toast = useToast()
  const leaving = ref(false)

  async function signOut() {
    if (leaving.value) return
    leaving.value = true
    try {
      if (!(await askToLeave())) return
      if (!(await prepareWritingLogout())) {
        toast.error(
          t('Черновик не сохранён. Повторите сохранение или сохраните отдельную копию перед выходом.'),
        )
        return
      }
      await logout()
    } catch (error) {
      toast.error(refusal(error))
      // The last step, forgetting the stored token, can fail alone: the window is signed out, and so must the next start be.
      if (!isAuthenticated()) await window.desktop?.clearToken().catch(() => {})
    } finally {
      leaving.value = false
    }
    if (!isAuthenticated()) await leaveWithoutQuestion(() => router.replace('/login'))
  }

  return { leaving, signOut }
}

function refusal(error: unknown): string {
  return isTasksUnfinished(error)
    ? t('Сначала заверши или отмени задачи.')
    : t('Не удалось выйти из аккаунта. Попробуй ещё раз.')
}
