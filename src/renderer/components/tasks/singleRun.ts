import { computed } from 'vue'
import { stopReasonMessage } from '@/lib/runMessages'
import type { SidecarTask } from '@/lib/SidecarClient'
import { useRunStore } from '@/stores/run'
import { PLATFORM_LABEL } from '@shared/constants/platforms'
import { t } from '@shared/i18n'
import type { NotificationPayload } from '../../../bridge/channels'

export const SINGLE_RUN = 'single-run'

const store = useRunStore()

/**
 * The search for vacancies from which the user chooses, or the run over the chosen ones. The sidecar has no task for
 * it. It is returned in the shape of one, so that the drawer, the sidebar and notifications show it like the others.
 */
export const singleRun = computed<SidecarTask | null>(
  () => searchTask() ?? (store.legacyRunActive ? runTask() : null),
)

/** Returns whether vacancies have been found and wait for the user's choice. There is nothing to stop then. */
export const awaitsChoice = ({ task_id: id, state }: SidecarTask) =>
  id === SINGLE_RUN && state === 'needs_attention'

/** All that the sidecar does. */
export const allTasks = computed(() => (singleRun.value ? [singleRun.value, ...store.tasks] : store.tasks))

function searchTask(): SidecarTask | null {
  const { state, platform, message, found, items } = store.review
  if (state === 'idle') return null
  const search = { ...taskOf(t('Поиск вакансий')), platform }
  if (state === 'collecting') {
    const progress = Math.min(99, Math.round((found / store.form.targetVacancies) * 100) || 0)
    return { ...search, ...runState(), progress, last_message: message }
  }
  const next =
    state === 'failed'
      ? t('Не удалось собрать вакансии.')
      : items.length > 0
        ? t('Вакансии найдены — выбери, куда откликнуться.')
        : t('Ничего не нашлось по запросу и фильтрам.')
  return { ...search, state: 'needs_attention', progress: 100, attention: next }
}

function runTask(): SidecarTask {
  const { platform, progress, stateLabel, liveStats, logLines, runKind } = store
  return {
    ...taskOf(t('Отклики на выбранные вакансии')),
    ...runState(),
    kind: runKind ?? 'apply',
    platform,
    progress,
    state_label: stateLabel,
    stats: liveStats && { ...liveStats },
    last_message: logLines.at(-1)?.message,
  }
}

/** A card shows the query of its task as the title. */
const taskOf = (title: string) =>
  ({ task_id: SINGLE_RUN, kind: 'apply', payload: { params: { query: title } } }) as const

function runState(): Pick<SidecarTask, 'state' | 'attention'> {
  const attention = store.captchaVisible
    ? t('Реши капчу в окне браузера.')
    : store.manualSubmitVisible
      ? store.manualSubmitMessage
      : null
  return { state: store.stopping ? 'cancelling' : 'running', attention }
}

/** Returns the notification about the run that has just ended, unless the user has stopped it or signed out. */
export function singleRunEnd(): NotificationPayload | null {
  const { platform, result, running } = store
  if (running || !store.getSidecar() || result?.stop_reason === 'cancelled') return null
  const problem = stopReasonMessage(platform, result?.stop_reason)
  const p0 = PLATFORM_LABEL[platform]
  return {
    taskId: SINGLE_RUN,
    title: problem ? t('Задача остановлена · {p0}', { p0 }) : t('Задача завершена · {p0}', { p0 }),
    body: problem || t('Отклики на выбранные вакансии'),
  }
}
