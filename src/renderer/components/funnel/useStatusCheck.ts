import { onBeforeUnmount, onMounted, readonly, ref, watch } from 'vue'
import { useRunStore } from '@/stores/run'
import { useToast } from '@shared/composables/useToast'
import { PLATFORM_LABEL } from '@shared/constants/platforms'
import { t } from '@shared/i18n'
import { sessionEpoch } from '@shared/lib/serverStateBus'
import { withoutNulls } from '@shared/utils/withoutNulls'
import { type Words, wordsOf } from '@shared/utils/wordsOf'

const site = { p0: PLATFORM_LABEL.hh }
const REFUSALS: Words = {
  run_active: () => t('Сейчас идёт запуск — статусы обновятся после его завершения.'),
  auth_required: () => t('Сессия {p0} истекла — войди заново на Главной.', site),
  no_hh_session: () => t('Сначала подключи {p0}, LinkedIn или Avito на Главной.', site),
  network: () => t('Нет связи с сервером. Проверь интернет.'),
}

/**
 * Returns the error code of a refused check. While its browser is busy with a run, the sidecar answers with a sentence
 * instead of a code.
 */
const codeOf = (error: string) => (error.includes(' ') ? 'run_active' : error)

/** Shared by all instances, because the check goes on when the user leaves the page. */
const checking = ref(false)
let reloadShown: (() => Promise<unknown>) | undefined
watch(sessionEpoch, () => (checking.value = false), { flush: 'sync' })

/**
 * Lets the sidecar collect the employers' answers on the job boards and send them to the service. Then `reload` is
 * called, even if the user has left the page meanwhile and come back.
 */
export function useStatusCheck(reload: () => Promise<unknown>) {
  const store = useRunStore()
  const toast = useToast()
  onMounted(() => (reloadShown = reload))
  onBeforeUnmount(() => {
    if (reloadShown === reload) reloadShown = undefined
  })

  async function check(): Promise<void> {
    const sidecar = store.getSidecar()
    if (!sidecar) {
      toast.error(t('Приложение ещё запускается — попробуй через пару секунд.'))
      return
    }
    const session = sessionEpoch.value
    checking.value = true
    const answer = await sidecar.funnelRefresh().catch(() => null)
    if (session !== sessionEpoch.value) return
    // If no answer arrived, the sidecar may still have sent new statuses to the service, so reload anyway.
    if (!answer || answer.ok) await reloadShown?.()
    if (session !== sessionEpoch.value) return
    checking.value = false
    if (!answer?.ok) {
      toast.error(wordsOf(REFUSALS, codeOf(answer?.error ?? '')) ?? t('Не удалось обновить статусы.'))
      return
    }
    const { collected = 0, applied = 0 } = withoutNulls(answer)
    toast.success(
      collected > 0
        ? t('Проверено откликов: {p0}, обновлено: {p1}', { p0: collected, p1: applied })
        : t('Новых статусов пока нет'),
    )
  }

  return { checking: readonly(checking), check }
}
