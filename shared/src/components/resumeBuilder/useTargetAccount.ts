import { watch } from 'vue'
import { t } from '@shared/i18n'
import { activeHhAccount } from '@shared/lib/activeHhAccount'
import { hhAccountLabel } from '@shared/lib/hhIdentity'
import { HhAccountChanged, requireHhAccount } from '@shared/lib/requireHhAccount'
import { dashboardQuery } from '@shared/lib/serverQueries'

/**
 * The HH account that a new resume is for: the one that was active when the user opened the builder. The server
 * publishes to whichever is active by then, and the user can switch on the website or on a phone.
 */
export function useTargetAccount() {
  let target: number | undefined
  watch(activeHhAccount, (id) => (target ??= id ?? undefined), { immediate: true, flush: 'sync' })

  /** Call it before a publication. After a switch it rejects once, and names the account that the next press is for. */
  async function confirm(): Promise<void> {
    try {
      await requireHhAccount(target)
    } catch (failure) {
      if (!(failure instanceof HhAccountChanged)) throw failure
      const id = activeHhAccount.value
      // No account is left: the server refuses, and says what to do.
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

  /** Call it before a published resume is chosen for applications: other accounts don't have it. */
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

  /** The next resume is for the account that is active now. */
  function reset(): void {
    target = activeHhAccount.value ?? undefined
  }

  return { confirm, requireOwner, reset }
}
