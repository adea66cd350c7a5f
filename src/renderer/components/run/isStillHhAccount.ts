import { hhAccountLabel } from '@/lib/hhAccounts'
import { runStartError } from '@/lib/runMessages'
import type { HhAccount } from '@/lib/SidecarClient'
import { useRunStore } from '@/stores/run'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'

/**
 * Call it before a start on HH: the sidecar applies with whichever account is active. Returns false after a message to
 * the user if that isn't the one with the id `shown`, or if the sidecar can't be asked.
 */
export async function isStillHhAccount(shown: HhAccount['id'] | undefined): Promise<boolean> {
  const store = useRunStore()
  const toast = useToast()
  if (!(await store.refreshHhAccounts())) {
    toast.error(runStartError('hh'))
    return false
  }
  const { active } = store.hhAccounts
  if (active?.id === shown) return true
  toast.error(
    active
      ? t(
          'Для откликов теперь выбран аккаунт {p0}, поэтому ничего не запущено. Если так и нужно, нажми ещё раз.',
          {
            p0: hhAccountLabel(active),
          },
        )
      : runStartError('hh', 'no_hh_session'),
  )
  return false
}
