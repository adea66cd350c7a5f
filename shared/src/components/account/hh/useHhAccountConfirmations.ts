import { computed, reactive, ref } from 'vue'
import type { HhSession } from '@shared/api'
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'
import { applyActive, applyStatus, refreshApplyStatusNow } from '@shared/lib/applyStatusStore'
import { hhAccountLabel } from '@shared/lib/hhIdentity'
import type { HhAccountChange, HhAccounts } from './useHhAccounts'

export type HhAccountConfirmations = ReturnType<typeof useHhAccountConfirmations>

/** What the user is asked to confirm. */
interface Confirmation {
  action: HhAccountChange['action']
  session: HhSession
  /** False when the server didn't say whether a run is active. */
  statusKnown: boolean
}

/**
 * Confirmations for switching and unlinking HH accounts. Both can stop a run on the server, so its status is checked
 * first; the dialog says what would be stopped.
 */
export function useHhAccountConfirmations(accounts: HhAccounts) {
  const open = ref<Confirmation | null>(null)
  /** The change whose check is running. */
  const checking = ref<HhAccountChange | null>(null)

  /** Returns null when another change has not ended yet. */
  async function check(action: HhAccountChange['action'], session: HhSession): Promise<Confirmation | null> {
    if (checking.value || accounts.changing) return null
    checking.value = { action, id: session.id }
    const statusKnown = await refreshApplyStatusNow()
    checking.value = null
    return { action, session, statusKnown }
  }

  async function requestActivate(session: HhSession): Promise<void> {
    const checked = await check('switch', session)
    if (!checked) return
    // A run with an id of its own keeps its account and goes on.
    const stopsRun = applyActive.value && !applyStatus.value?.run_id
    if (stopsRun || !checked.statusKnown) open.value = checked
    else await accounts.activate(session.id)
  }

  async function requestRemove(session: HhSession): Promise<void> {
    const checked = await check('unlink', session)
    if (checked) open.value = checked
  }

  const switchMessage = ({ statusKnown }: Confirmation) =>
    statusKnown
      ? t(
          'Сейчас идёт автоотклик. При смене аккаунта текущий запуск будет отменён — отклики, которые он ещё не успел отправить, не отправятся.',
        )
      : t(
          'Не удалось проверить, идёт ли сейчас автоотклик. Если запуск активен, при смене аккаунта он будет отменён.',
        )

  function runWarning({ session, statusKnown }: Confirmation): string {
    if (!statusKnown) {
      return t(
        'Не удалось проверить, идёт ли сейчас автоотклик. Если он использует этот аккаунт, запуск будет остановлен.',
      )
    }
    const runAccountId = applyStatus.value?.hh_session_id ?? session.id
    return applyActive.value && runAccountId === session.id
      ? t('Идущий с этого аккаунта автоотклик будет остановлен.')
      : ''
  }

  const unlinkMessage = (confirmation: Confirmation) =>
    [
      confirmation.session.hh_email
        ? t('Аккаунт {p0} будет отвязан от Zelvora.', {
            p0: hhAccountLabel(confirmation.session.hh_email, confirmation.session.id),
          })
        : t('Аккаунт будет отвязан от Zelvora.'),
      t('Это не удалит сам аккаунт на {p0} — чтобы пользоваться им снова, потребуется заново войти.', {
        p0: HH_SITE,
      }),
      runWarning(confirmation),
    ]
      .filter(Boolean)
      .join(' ')

  /** The props of the open `ConfirmModal`. */
  const dialog = computed(() => {
    const confirmation = open.value
    if (!confirmation) return null
    return confirmation.action === 'switch'
      ? {
          title: t('Сменить аккаунт {p0}?', { p0: HH_SITE }),
          message: switchMessage(confirmation),
          confirmText: t('Переключить'),
          danger: false,
        }
      : {
          title: t('Отвязать аккаунт {p0}?', { p0: HH_SITE }),
          message: unlinkMessage(confirmation),
          confirmText: t('Отвязать'),
          danger: true,
        }
  })

  async function confirm(): Promise<void> {
    const confirmed = open.value
    open.value = null
    if (confirmed?.action === 'switch') await accounts.activate(confirmed.session.id)
    if (confirmed?.action === 'unlink') await accounts.remove(confirmed.session.id)
  }

  function cancel(): void {
    open.value = null
  }

  return reactive({ checking, dialog, requestActivate, requestRemove, confirm, cancel })
}
