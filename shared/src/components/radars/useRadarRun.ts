/*
 * Starts a radar's run on the server and words the state of the account's run for the page. A
 * start goes through a status check, the test for an active run and the storing of exclusions
 * before the run is requested, and each of these can end it with a toast. The run's status lives
 * in the shared apply status store, so the title, button labels and `blocked` follow that store,
 * while the composable itself holds just the id being started and a count of checks.
 */
import { computed, reactive, ref } from 'vue'
import { api } from '@shared/api'
import { storeExclusions } from '@shared/components/filters/useCompanyBlacklist'
import { useToast } from '@shared/composables/useToast'
import { HH_SITE } from '@shared/constants/siteNames'
import { t } from '@shared/i18n'
import { apiErrorCode, operationErrorText } from '@shared/lib/apiErrors'
import {
  applyActive,
  applyStatus,
  applyStatusStale,
  refreshApplyStatusNow,
} from '@shared/lib/applyStatusStore'
import { hhMissingText } from '@shared/lib/hhMissingText'
import { isAnswerLost } from '@shared/lib/isAnswerLost'
import { RunHasEnded, startServerRun } from '@shared/lib/startServerRun'
import { type Words, wordsOf } from '@shared/utils/wordsOf'

const REFUSALS: Words = {
  already_active: () => t('Автоотклик уже запущен или в очереди — дождись завершения.'),
  no_session: () =>
    hhMissingText(t('Сессия {p0} нужна для откликов — войди в аккаунт {p0}.', { p0: HH_SITE })),
  not_found: () => t('Запуск не найден — обнови страницу.'),
  not_apply_radar: () => t('Это подборка вакансий, откликами она не занимается.'),
}

const perhapsAccepted = () => t('Запуск, возможно, уже принят — проверяем статус.')

/** Starts radars now, and tells how the run on the server stands: an HH account has one at a time. */
export function useRadarRun() {
  const toast = useToast()
  const starting = ref<number | null>(null)
  // A count, not a flag, because checks can overlap: when one of two ends, 1 is left and
  // `checking` stays true.
  const checks = ref(0)
  const checking = computed(() => checks.value > 0)

  /** Returns true when the server has answered. */
  async function check(): Promise<boolean> {
    checks.value++
    const fresh = await refreshApplyStatusNow()
    checks.value--
    return fresh
  }

  /** `account` is the HH account that the radar belongs to, if that is known. */
  async function start(id: number, account?: number | null): Promise<void> {
    // One start at a time for all radars, not one for each. Nothing is awaited before the id is
    // set, so a quick second click already finds it.
    if (starting.value !== null) return
    starting.value = id
    try {
      await tryToStart(id, account)
    } catch (failure) {
      if (failure instanceof RunHasEnded) toast.error(failure.message)
      // Neither the start nor the status was answered: the run may be going.
      else if (isAnswerLost(failure) && applyStatusStale.value) toast.info(perhapsAccepted())
      else toast.error(t('Не удалось запустить.'))
    } finally {
      starting.value = null
    }
  }

  async function tryToStart(id: number, account?: number | null): Promise<void> {
    // Without a fresh status an active run can't be ruled out, so nothing is sent.
    if (!(await check())) {
      toast.error(t('Не удалось проверить текущий запуск. Повтори проверку статуса.'))
      return
    }
    if (applyActive.value) {
      toast.error(wordsOf(REFUSALS, 'already_active') ?? '')
      return
    }
    const problem = await storeExclusions(account ?? undefined)
    if (problem) {
      toast.error(problem)
      return
    }
    // A refusal is returned and worded below; what is thrown goes to the catch in `start`.
    const refusal = await startServerRun(() => api.runRadarNow(id))
    if (!refusal) {
      // The result doesn't matter here: the run has been accepted even if the status can't be
      // read.
      await check()
      toast.success(t('Запуск принят — статус виден на этой странице.'))
      return
    }
    const code = apiErrorCode(refusal)
    // Both codes speak of a run that the earlier check didn't show, so the status is read again.
    // `already_active` then goes on to the last toast.
    if (code === 'operation_in_progress' || code === 'already_active') await check()
    if (code === 'operation_in_progress') {
      toast.info(operationErrorText(code, { [code]: perhapsAccepted() }) ?? perhapsAccepted())
      return
    }
    toast.error(wordsOf(REFUSALS, code ?? '') ?? t(refusal.message || 'Не удалось запустить.'))
  }

  const title = computed(() => {
    const state = applyStatus.value?.state
    // An active run comes first, so the title keeps naming it during a check or when the status is
    // stale.
    if (applyActive.value) {
      if (state === 'queued') return t('Запуск аккаунта в очереди')
      return state === 'captcha' ? t('Запуск аккаунта ждёт проверки') : t('Идёт запуск аккаунта')
    }
    if (checking.value) return t('Проверяем статус запуска')
    if (applyStatusStale.value) return t('Не удалось проверить статус запуска')
    return state === 'unknown' ? t('Активный запуск не найден') : t('Последний запуск аккаунта завершён')
  })

  /** The label of a radar's button. */
  function buttonLabel(id: number): string {
    if (starting.value === id) return t('Запускаю…')
    if (applyActive.value) {
      return applyStatus.value?.state === 'queued' ? t('Есть запуск в очереди') : t('Уже идёт запуск')
    }
    return checking.value ? t('Проверяем статус…') : t('Запустить сейчас')
  }

  return reactive({
    starting,
    checking,
    blocked: computed(() => starting.value !== null || applyActive.value || checking.value),
    title,
    buttonLabel,
    check,
    start,
  })
}
