import { computed, reactive, ref } from 'vue'
import type { HhSession } from '@shared/api'
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'
import { applyActive, applyStatus, refreshApplyStatusNow } from '@shared/lib/applyStatusStore'
import { hhAccountLabel } from '@shared/lib/hhIdentity'
import type { HhAccounts } from './useHhAccounts'

export type HhAccountQuestions = ReturnType<typeof useHhAccountQuestions>

interface Question {
  action: 'switch' | 'unlink'
  session: HhSession
  /** Whether it could be learned if a run is going on the server. */
  statusKnown: boolean
}

/** Switching or unlinking an account can stop a run on the server: what is at stake is found out and asked first. */
export function useHhAccountQuestions(accounts: HhAccounts) {
  const question = ref<Question | null>(null)
  /** The run's status is being asked for. */
  const checking = reactive({ switch: false, unlink: false })

  async function check(action: Question['action'], session: HhSession): Promise<Question | null> {
    if (checking[action]) return null
    checking[action] = true
    const statusKnown = await refreshApplyStatusNow()
    checking[action] = false
    return { action, session, statusKnown }
  }

  async function requestActivate(session: HhSession): Promise<void> {
    const asked = await check('switch', session)
    if (!asked) return
    // A run with an id of its own goes on with its account.
    const endsRun = applyActive.value && !applyStatus.value?.run_id
    if (endsRun || !asked.statusKnown) question.value = asked
    else await accounts.activate(session.id)
  }

  async function requestRemove(session: HhSession): Promise<void> {
    question.value = (await check('unlink', session)) ?? question.value
  }

  const switchMessage = ({ statusKnown }: Question) =>
    statusKnown
      ? t(
          'Сейчас идёт автоотклик. При смене аккаунта текущий запуск будет отменён — отклики, которые он ещё не успел отправить, не отправятся.',
        )
      : t(
          'Не удалось проверить, идёт ли сейчас автоотклик. Если запуск активен, при смене аккаунта он будет отменён.',
        )

  function runWarning({ session, statusKnown }: Question): string {
    if (!statusKnown) {
      return t(
        'Не удалось проверить, идёт ли сейчас автоотклик. Если он использует этот аккаунт, запуск будет остановлен.',
      )
    }
    const runOf = applyStatus.value?.hh_session_id ?? session.id
    return applyActive.value && runOf === session.id
      ? t('Идущий с этого аккаунта автоотклик будет остановлен.')
      : ''
  }

  const unlinkMessage = (asked: Question) =>
    [
      asked.session.hh_email
        ? t('Аккаунт {p0} будет отвязан от Zelvora.', {
            p0: hhAccountLabel(asked.session.hh_email, asked.session.id),
          })
        : t('Аккаунт будет отвязан от Zelvora.'),
      t('Это не удалит сам аккаунт на {p0} — чтобы пользоваться им снова, потребуется заново войти.', {
        p0: HH_SITE,
      }),
      runWarning(asked),
    ]
      .filter(Boolean)
      .join(' ')

  /** The open question, as the dialog asks it. */
  const dialog = computed(() => {
    const asked = question.value
    if (!asked) return null
    return asked.action === 'switch'
      ? {
          title: t('Сменить аккаунт {p0}?', { p0: HH_SITE }),
          message: switchMessage(asked),
          confirmText: t('Переключить'),
          danger: false,
        }
      : {
          title: t('Отвязать аккаунт {p0}?', { p0: HH_SITE }),
          message: unlinkMessage(asked),
          confirmText: t('Отвязать'),
          danger: true,
        }
  })

  async function confirm(): Promise<void> {
    const asked = question.value
    question.value = null
    if (asked?.action === 'switch') await accounts.activate(asked.session.id)
    if (asked?.action === 'unlink') await accounts.remove(asked.session.id)
  }

  function dismiss(): void {
    question.value = null
  }

  return reactive({ checking, dialog, requestActivate, requestRemove, confirm, dismiss })
}
