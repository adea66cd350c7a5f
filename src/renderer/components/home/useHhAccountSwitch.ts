/*
 * Switches the active HH account in the sidecar first and in the page's data second, so a failed
 * request leaves the displayed choice as it was. One flag spans the whole exchange and is cleared
 * on every exit, including the silent one without a client.
 */
import { reactive, ref } from 'vue'
import { activateHhAccount, findActiveHhAccount, hhAccountLabel } from '@/lib/hhAccounts'
import type { HhAccount } from '@/lib/SidecarClient'
import { useRunStore } from '@/stores/run'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import type { HomeStatus } from './useHomeStatus'

/** Changes the HH account from which applications are sent. */
export function useHhAccountSwitch(status: HomeStatus) {
  const store = useRunStore()
  const toast = useToast()

  const hhAccountSwitching = ref(false)

  async function switchHhAccount(id: HhAccount['id']): Promise<void> {
    const chosen = status.hhAccounts.find((account) => account.id === id)
    // Accounts are compared as objects, not by id, which works because both lookups read the same
    // list. An unknown id is ignored.
    if (!chosen || chosen === findActiveHhAccount(status.hhAccounts) || hhAccountSwitching.value) return
    hhAccountSwitching.value = true
    try {
      const client = await store.init()
      if (!client) return
      await activateHhAccount(client, id)
      status.setActiveHhAccount(id)
      toast.success(t('Выбран {p0}', { p0: hhAccountLabel(chosen) }))
    } catch {
      toast.error(t('Не удалось переключить HH-аккаунт.'))
    } finally {
      hhAccountSwitching.value = false
    }
  }

  return reactive({ hhAccountSwitching, switchHhAccount })
}
