import { onMounted, reactive, ref } from 'vue'
import { noteNewSession } from '@/lib/boardSessions'
import { type PlatformKey, type SidecarClient, SidecarRequestError } from '@/lib/SidecarClient'
import { useRunStore } from '@/stores/run'
import { useLatest } from '@shared/composables/useLatest'
import { type PollStopReason, useSerialPoll } from '@shared/composables/useSerialPoll'
import { useToast } from '@shared/composables/useToast'
import { PLATFORM_LABEL } from '@shared/constants/platforms'
import { t } from '@shared/i18n'
import { sessionEpoch } from '@shared/lib/serverStateBus'
import type { HomeStatus } from './useHomeStatus'

const LOGIN_POLL_MS = 1500
/** A person may take this long to sign in. */
const LOGIN_POLL_LIMIT_MS = 600_000
/** After this many answers in a row with neither an open window nor an outcome, the sign-in counts as lost. */
const LOGIN_LOST_RESPONSES = 3

/** The sign-in whose window was still open when the user left the page, and the session in which it began. */
let leftOpen: { platform: PlatformKey; session: number } | null = null

/** Signs the sidecar in to a job board, in a separate browser window. One board at a time. */
export function useBoardSignIn({ loadStatus }: Pick<HomeStatus, 'loadStatus'>) {
  const store = useRunStore()
  const toast = useToast()
  const isMounted = useLatest().capture()

  const loginPending = ref<PlatformKey | ''>('')
  let platform: PlatformKey = 'hh'
  let session = 0
  let lostAnswers = 0
  let signedIn: boolean | undefined

  const poll = useSerialPoll(pollLogin, {
    intervalMs: LOGIN_POLL_MS,
    deadlineMs: LOGIN_POLL_LIMIT_MS,
    errorThreshold: 1,
    onStop: (reason) => void endLogin(reason),
  })

  function begin(chosen: PlatformKey): void {
    loginPending.value = platform = chosen
    session = sessionEpoch.value
    lostAnswers = 0
    signedIn = undefined
  }

  async function startLogin(chosen: PlatformKey): Promise<void> {
    if (loginPending.value) return
    begin(chosen)
    const client = await store.init()
    if (!isMounted()) return
    try {
      if (!client) return void (loginPending.value = '')
      await openLoginWindow(client, chosen)
      if (!isMounted()) return void (leftOpen = { platform, session })
      toast.success(t('Открываем окно входа в {p0}…', { p0: PLATFORM_LABEL[chosen] }))
      poll.start()
    } catch (error) {
      if (!isMounted()) return
      loginPending.value = ''
      toast.error(refusalText(chosen, error))
    }
  }

  async function pollLogin(): Promise<boolean> {
    const client = await store.init()
    if (!client) return true
    const { running, last } = await client.loginStatus(platform)
    if (!running && last) {
      signedIn = last.ok
      return true
    }
    lostAnswers = running ? 0 : lostAnswers + 1
    if (lostAnswers >= LOGIN_LOST_RESPONSES) poll.stop('lost')
    return false
  }

  async function endLogin(reason: PollStopReason): Promise<void> {
    loginPending.value = ''
    if (reason === 'disposed') leftOpen = { platform, session }
    const p0 = PLATFORM_LABEL[platform]
    if (reason === 'lost' || reason === 'deadline') {
      void loadStatus({ silent: true })
      toast.error(t('Вход в {p0} прервался — попробуй ещё раз.', { p0 }))
    } else if (reason === 'done' && signedIn) {
      noteNewSession(platform)
      await loadStatus()
      if (isMounted()) toast.success(t('Вход в {p0} выполнен.', { p0 }))
    } else if (reason === 'done' && signedIn === false) {
      toast.error(t('Вход в {p0} не завершён — попробуй ещё раз.', { p0 }))
    }
  }

  onMounted(() => {
    if (leftOpen?.session === sessionEpoch.value) {
      begin(leftOpen.platform)
      poll.start()
    }
    leftOpen = null
  })

  return reactive({ loginPending, startLogin })
}

/** Opens the window of a sign-in. If the answer is lost, the sign-in's status tells whether it opened. */
async function openLoginWindow(client: SidecarClient, platform: PlatformKey): Promise<void> {
  try {
    await client.loginStart(platform)
  } catch (error) {
    if (error instanceof SidecarRequestError || !(await client.loginStatus(platform)).running) throw error
  }
}

function refusalText(platform: PlatformKey, error: unknown): string {
  const status = error instanceof SidecarRequestError ? error.status : 0
  if (status === 409) return t('Движок занят: дождись завершения откликов или другого входа.')
  if (status === 401) return t('Сначала войди в аккаунт Zelvora.')
  return t('Не удалось запустить вход в {p0}. Проверь подключение к движку.', {
    p0: PLATFORM_LABEL[platform],
  })
}
