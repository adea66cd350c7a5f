import { computed, onMounted, onScopeDispose, reactive, ref, shallowRef, watch } from 'vue'
import { api, type SkillTest, type SkillTestStatus, type SkillTestVariant } from '@shared/api'
import { useHhSwitch } from '@shared/composables/useHhSwitch'
import { useLatest } from '@shared/composables/useLatest'
import { useReconnect } from '@shared/composables/useReconnect'
import { useSerialPoll } from '@shared/composables/useSerialPoll'
import { failureText } from '@shared/lib/failureText'
import { requireHhAccount } from '@shared/lib/requireHhAccount'
import { sessionEpoch } from '@shared/lib/serverStateBus'
import { activeStates } from './testTexts'

const POLL_MS = 2000
export const POLL_DEADLINE_MS = 900_000

/** Texts for error codes of the list. */
const LIST_ERRORS: Readonly<Record<string, string>> = {
  session_expired: 'Сессия HH истекла. Войди в аккаунт заново.',
}
const STOP_ERRORS: Readonly<Record<string, string>> = {
  deadline: 'Тест не ответил за 15 минут. Проверь статус: задача могла завершиться.',
  failed: 'Связь с сервером потеряна. Проверь статус, когда соединение восстановится.',
}

/**
 * The user's skill tests: the list, the chosen test, and the test that the server is taking for them. Errors and
 * notices are Russian texts: pass them to `t` where they show.
 */
export function useSkillTests() {
  const tests = shallowRef<SkillTest[]>([])
  const loading = ref(true)
  const error = ref('')
  const noSession = ref(false)
  const selected = shallowRef<SkillTest | null>(null)
  /** Why the server didn't start a test. */
  const notice = ref('')

  /** The progress of a test is shown, or its result. */
  const running = ref(false)
  const runningName = ref('')
  const status = shallowRef<SkillTestStatus | null>(null)
  const screenshot = ref('')
  const statusError = ref('')
  const checking = ref(false)
  /** The variant whose start is under way. */
  const starting = shallowRef<SkillTestVariant | null>(null)

  /** Cancelled whenever the page starts afresh: whatever was asked before then no longer counts. */
  const visit = useLatest()
  const list = useLatest()
  let check: AbortController | undefined
  /** The last request for the list has failed. */
  let isListMissing = false

  const poller = useSerialPoll(pollStatus, {
    intervalMs: POLL_MS,
    deadlineMs: POLL_DEADLINE_MS,
    onStop: (reason) => {
      const text = STOP_ERRORS[reason]
      if (text) statusError.value = text
    },
  })

  async function loadTests(): Promise<void> {
    const isCurrent = list.begin()
    isListMissing = false
    loading.value = true
    error.value = ''
    noSession.value = false
    selected.value = null
    try {
      const { ok, error: code, message, items } = await api.getSkillTests()
      if (!isCurrent()) return
      if (code === 'no_session') noSession.value = true
      else if (code || ok === false || items === undefined)
        error.value = LIST_ERRORS[code ?? ''] ?? (message || 'Не удалось загрузить тесты')
      else tests.value = items ?? []
    } catch (failure) {
      if (!isCurrent()) return
      error.value = failureText(failure, 'Ошибка загрузки')
      isListMissing = true
    } finally {
      if (isCurrent()) loading.value = false
    }
  }

  /**
   * Asks for the status, and shows it if `isShown` returns true. A test that is under way is then followed. Returns null
   * when the answer doesn't count, or when there is none.
   */
  async function checkStatus(
    isShown: (answer: SkillTestStatus) => boolean = () => true,
  ): Promise<SkillTestStatus | null> {
    if (checking.value) return null
    poller.stop()
    const isCurrent = visit.capture()
    const { signal } = (check = new AbortController())
    checking.value = true
    try {
      const answer = await api.getSkillTestStatus({ signal })
      if (!isCurrent()) return null
      statusError.value = ''
      if (isShown(answer)) {
        showStatus(answer)
        running.value = true
      }
      if (isActive(answer)) poller.start()
      return answer
    } catch {
      if (isCurrent())
        statusError.value = 'Не удалось проверить статус. Повтори проверку перед запуском нового теста.'
      return null
    } finally {
      if (isCurrent()) checking.value = false
    }
  }

  async function pollStatus(signal: AbortSignal): Promise<boolean> {
    const answer = await api.getSkillTestStatus({ signal })
    if (signal.aborted) return true
    showStatus(answer)
    return !isActive(answer)
  }

  function showStatus(answer: SkillTestStatus): void {
    const name = answer.stats?.test_name
    const before = status.value?.stats?.test_name
    const isOther = Boolean(name && before && name !== before)
    if (isOther || (isActive(answer) && status.value?.state === 'done')) screenshot.value = ''
    // The notice says that another test is under way.
    if (!isActive(answer)) notice.value = ''
    status.value = answer
    runningName.value = name || runningName.value || 'Тест навыков'
    if (answer.screenshot) screenshot.value = `data:image/png;base64,${answer.screenshot}`
  }

  async function startVariant(variant: SkillTestVariant): Promise<void> {
    const test = selected.value
    if (!test || variant.passed || starting.value || checking.value) return
    const isCurrent = visit.capture()
    starting.value = variant
    try {
      const before = await checkStatus(isActive)
      if (!isCurrent()) return
      notice.value = ''
      if (!before || isActive(before) || !(await isForShownAccount())) return
      if (!isCurrent()) return
      error.value = ''
      status.value = null
      screenshot.value = ''
      runningName.value = [test.name, variant.level_label, variant.kind_label].join(' · ')
      running.value = true
      await sendStart(test, variant, isCurrent)
    } finally {
      if (isCurrent()) starting.value = null
    }
  }

  /** A test can't be taken again for a month, so it isn't started for an account that became active elsewhere. */
  async function isForShownAccount(): Promise<boolean> {
    try {
      await requireHhAccount()
      return true
    } catch (failure) {
      // After a switch the list is loading anew, and shows this message.
      notice.value = failureText(failure, 'Ошибка запуска')
      return false
    }
  }

  async function sendStart(
    test: SkillTest,
    variant: SkillTestVariant,
    isCurrent: () => boolean,
  ): Promise<void> {
    try {
      const answer = await api.startSkillTest(test.index, test.name, variant.level, variant.kind)
      if (!isCurrent()) return
      if (answer.error === 'already_active') {
        const refusal =
          answer.message || 'Тест уже выполняется. Дождись завершения, прежде чем запускать новый.'
        notice.value = refusal
        await checkStatus()
        // The check removes the message if no test is under way. But the new one hasn't started.
        if (isCurrent()) notice.value = refusal
      } else if (answer.error || answer.ok === false) {
        if (answer.message) notice.value = answer.message
        else error.value = 'Не удалось запустить тест'
        running.value = false
      } else poller.start()
    } catch (failure) {
      if (!isCurrent()) return
      // The server may have started the test although its answer was lost.
      const now = await checkStatus(isActive)
      if (!isCurrent() || (now && isActive(now))) return
      error.value = failureText(failure, 'Ошибка запуска')
      running.value = false
    }
  }

  /** Makes everything that is under way count for nothing, and closes the test that is shown. */
  function startAfresh(): void {
    visit.cancel()
    list.cancel()
    poller.stop()
    check?.abort()
    checking.value = false
    starting.value = null
    isListMissing = false
    statusError.value = ''
    notice.value = ''
    running.value = false
    runningName.value = ''
    selected.value = null
    status.value = null
    screenshot.value = ''
  }

  function backToList(): Promise<void> {
    startAfresh()
    return loadTests()
  }

  function openTest(test: SkillTest | null): void {
    // The user went back before the start was sent.
    if (starting.value) startAfresh()
    notice.value = ''
    selected.value = test
  }

  async function open(): Promise<void> {
    const isCurrent = visit.capture()
    await checkStatus(({ state }) => state !== 'unknown')
    if (!isCurrent()) return
    if (running.value) loading.value = false
    else await loadTests()
  }

  onMounted(open)
  onScopeDispose(() => check?.abort())
  useReconnect(() => {
    if (isListMissing && !running.value) void open()
    else if (statusError.value) void checkStatus(isActive)
  })
  useHhSwitch(() => {
    // The board offers each of its accounts other tests. A test that is under way goes on.
    if (running.value) return
    if (starting.value) startAfresh()
    void loadTests()
  })
  watch(
    sessionEpoch,
    () => {
      startAfresh()
      tests.value = []
      noSession.value = false
      loading.value = false
      error.value = 'Аккаунт изменился. Открой тесты заново.'
    },
    { flush: 'sync' },
  )

  const view = computed(() => {
    if (loading.value) return 'loading'
    if (noSession.value) return 'noSession'
    if (running.value) return 'run'
    if (error.value) return 'error'
    return selected.value ? 'variants' : 'list'
  })

  return reactive({
    view,
    tests,
    error,
    /** The error goes away with a new sign-in on HH, not with another attempt. */
    needsSignIn: computed(() => error.value === LIST_ERRORS.session_expired),
    selected,
    notice,
    runningName,
    status,
    screenshot,
    statusError,
    checking,
    starting,
    loadTests,
    checkStatus: () => checkStatus(),
    startVariant,
    openTest,
    backToList,
  })
}

const isActive = ({ state }: SkillTestStatus) => activeStates.includes(state)
