import { computed, reactive, ref } from 'vue'
import { useRunStore } from '@/stores/run'
import { type PollStopReason, useSerialPoll } from '@shared/composables/useSerialPoll'
import { useToast } from '@shared/composables/useToast'
import { PLATFORM_LABEL } from '@shared/constants/platforms'
import { t } from '@shared/i18n'
import { onServerStateEvent, sessionEpoch } from '@shared/lib/serverStateBus'
import { noteNewSession } from './boardSessions'
import { carryOut } from './sidecar/carryOut'
import { type PlatformKey, SidecarRequestError } from './SidecarClient'

const POLL_MS = 1500
/** A person may take this long to sign in. */
const POLL_LIMIT_MS = 600_000
/** After this many answers in a row with neither an open window nor an outcome, the sign-in counts as lost. */
const LOST_RESPONSES = 3

const store = useRunStore()
const toast = useToast()

const pending = ref<PlatformKey | ''>('')
let lostAnswers = 0
let signedIn: boolean | undefined

const poll = useSerialPoll(askForOutcome, {
  intervalMs: POLL_MS,
  deadlineMs: POLL_LIMIT_MS,
  errorThreshold: 1,
  onStop: (reason) => void end(reason),
})

/**
 * The sign-in of the sidecar to a job board, in a separate browser window; one at a time. It is followed to its end
 * whatever page is open by then.
 */
export const boardSignIn = reactive({
  /** The board whose sign-in is in progress, or an empty string. */
  pending: computed(() => pending.value),
  start,
})

onServerStateEvent((event) => {
  if (event !== 'session-reset') return
  pending.value = ''
  poll.stop()
})

async function start(platform: PlatformKey): Promise<void> {
  if (pending.value) return
  const session = sessionEpoch.value
  const isSameUser = () => session === sessionEpoch.value
  pending.value = platform
  try {
    const client = await store.init()
    if (!isSameUser()) return
    if (!client) return void (pending.value = '')
    await carryOut(
      () => client.loginStart(platform),
      async () => (await statusOf(platform))?.running === true,
    )
    if (!isSameUser()) return
    toast.success(t('Открываем окно входа в {p0}…', { p0: PLATFORM_LABEL[platform] }))
    lostAnswers = 0
    signedIn = undefined
    poll.start()
  } catch (error) {
    if (!isSameUser()) return
    pending.value = ''
    toast.error(refusalText(platform, error))
  }
}

const statusOf = async (platform: PlatformKey) => (await store.init())?.loginStatus(platform)

async function askForOutcome(): Promise<boolean> {
  const status = pending.value && (await statusOf(pending.value))
  if (!status) return true
  const { running, last } = status
  if (!running && last) {
    signedIn = last.ok
    return true
  }
  lostAnswers = running ? 0 : lostAnswers + 1
  if (lostAnswers >= LOST_RESPONSES) poll.stop('lost')
  return false
}

async function end(reason: PollStopReason): Promise<void> {
  const platform = pending.value
  if (!platform) return
  const session = sessionEpoch.value
  if (signedIn) noteNewSession(platform)
  // The account that has signed in to HH is the active one now.
  if (platform === 'hh') await store.refreshHhAccounts()
  if (session !== sessionEpoch.value) return
  pending.value = ''
  const p0 = PLATFORM_LABEL[platform]
  if (reason === 'lost' || reason === 'deadline') {
    toast.error(t('Вход в {p0} прервался — попробуй ещё раз.', { p0 }))
  } else if (signedIn) {
    toast.success(t('Вход в {p0} выполнен.', { p0 }))
  } else if (signedIn === false) {
    toast.error(t('Вход в {p0} не завершён — попробуй ещё раз.', { p0 }))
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
