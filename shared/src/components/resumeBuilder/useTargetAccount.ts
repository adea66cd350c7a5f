import { watch } from 'vue'
import { t } from '@shared/i18n'
import { activeHhAccount } from '@shared/lib/activeHhAccount'
import { hhAccountLabel } from '@shared/lib/hhIdentity'
import { HhAccountChanged, requireHhAccount } from '@shared/lib/requireHhAccount'
import { dashboardQuery } from '@shared/lib/serverQueries'

/**
 * Makes sure that a new resume is published to the right HH account. The user means the account that was active when
 * they opened the builder. The server publishes to the one that is active at that moment, and the user may have
 * switched to another one on the website or on a phone.
 */
export function useTargetAccount() {
  let target: number | undefined
  watch(activeHhAccount, (id) => (target ??= id ?? undefined), { immediate: true, flush: 'sync' })

  /**
   * Call it before a publication. If the account has changed, it rejects with an error that names the new one. If the
   * user tries again, the resume goes to that account.
   */
  async function confirm(): Promise<void> {
    try {
      await requireHhAccount(target)
    } catch (failure) {
      if (!(failure instanceof HhAccountChanged)) throw failure
      const id = activeHhAccount.value
      // There is no active account any more. Let the server refuse the publication; the user then sees its error
      // message.
      if (!id) return
      const dashboard = await dashboardQuery.ensure().catch(() => null)
      target = id
      throw new Error(
        t(
          'Резюме не опубликовано: теперь активен другой аккаунт HH — {p0}. Нажми ещё раз, если оно для него.',
          {
            p0: hhAccountLabel(dashboard?.hh_session?.email, id),
          },
        ),
        { cause: failure },
      )
    }
  }

  /**
   * Call it before a published resume is chosen for applications. Rejects if another account is active, because only
   * the account to which it was published has it.
   */
  async function requireOwner(): Promise<void> {
    try {
      await requireHhAccount(target)
    } catch (failure) {
      if (!(failure instanceof HhAccountChanged)) throw failure
      throw new Error(
        t('Это резюме в другом аккаунте HH. Выбери тот аккаунт, чтобы откликаться этим резюме.'),
        { cause: failure },
      )
    }
  }

  /** Call it before a new resume. It will go to the account that is active now. */
  function reset(): void {
    target = activeHhAccount.value ?? undefined
  }

  return { confirm, requireOwner, reset }
}
