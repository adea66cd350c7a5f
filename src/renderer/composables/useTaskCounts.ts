import { computed } from 'vue'
import { t } from '@shared/i18n'
import { pluralRu } from '@shared/utils/pluralRu'
import { isTaskActive, isTaskQueued, taskNeedsAttention, useRunStore } from '@/stores/run'

export interface TaskCounts {
  active: number
  queued: number
  /** A run that the sidecar reports without a task of its own. */
  legacy: boolean
}

/** The line that names how many tasks need the user. */
export function askingTasksText(n: number): string {
  const need = pluralRu(n, t('задача требует'), t('задачи требуют'), t('задач требуют'))
  return t('{p0} {p1} действия', { p0: n, p1: need })
}

/** How many tasks run, wait and need the user, as the sidebar shows them. */
export function useTaskCounts() {
  const store = useRunStore()

  const countsOf = (kind: 'apply' | 'networking') =>
    computed<TaskCounts>(() => {
      const tasks = store.tasks.filter((task) => task.kind === kind)
      const active = tasks.filter(isTaskActive).length
      const queued = tasks.filter(isTaskQueued).length
      const networking = store.state.runKind === 'networking'
      const legacy = store.state.running && networking === (kind === 'networking') && active + queued === 0
      return { active, queued, legacy }
    })

  const apply = countsOf('apply')
  const networking = countsOf('networking')
  const active = computed(
    () =>
      apply.value.active +
      networking.value.active +
      Number(apply.value.legacy) +
      Number(networking.value.legacy),
  )
  const queued = computed(() => apply.value.queued + networking.value.queued)
  const attention = computed(() => store.tasks.filter(taskNeedsAttention).length)

  return { apply, networking, active, queued, attention }
}
