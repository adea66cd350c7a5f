import { computed, reactive } from 'vue'
import type { SidecarTask } from '@/lib/SidecarClient'
import { isTaskActive, isTaskQueued, taskNeedsAttention, useRunStore } from '@/stores/run'
import { t } from '@shared/i18n'
import { countText } from '@shared/utils/countText'
import { pluralRu } from '@shared/utils/pluralRu'
import { allTasks, singleRun } from './singleRun'

export interface TaskCounts {
  kind: SidecarTask['kind']
  active: number
  queued: number
  /** True while the only one is a run that has no task. */
  legacy: boolean
}

/** Returns "2 задачи требуют действия". */
export function askingTasksText(n: number): string {
  const need = pluralRu(n, t('задача требует'), t('задачи требуют'), t('задач требуют'))
  return t('{p0} {p1} действия', { p0: n, p1: need })
}

/** "1 выполняется · 2 ждут" */
export const busyTasksText = (active: number, queued: number): string =>
  [
    countText(active, t('выполняется'), t('выполняются'), t('выполняются')),
    countText(queued, t('ждёт'), t('ждут'), t('ждут')),
  ].join(' · ')

/** Summarizes tasks in one line. Those that need the user come first. */
export function tasksSummary(tasks: readonly SidecarTask[]): { text: string; asking: boolean } {
  if (useRunStore().sidecarAway) return { text: t('Нет связи с движком'), asking: false }
  const asking = tasks.filter(taskNeedsAttention).length
  if (asking > 0) return { text: askingTasksText(asking), asking: true }
  const active = tasks.filter(isTaskActive).length
  const queued = tasks.filter(isTaskQueued).length
  if (active + queued === 0) {
    // The page that lists tasks shows the single run by itself.
    const text = singleRun.value ? t('Других задач сейчас нет.') : t('Сейчас всё спокойно')
    return { text, asking: false }
  }
  return { text: busyTasksText(active, queued), asking: false }
}

/**
 * The numbers of tasks in the sidebar. Tasks change with every step of a run, their numbers rarely: each number is
 * a ref of its own, so that only its change renders anything.
 */
export function useTaskCounts() {
  function countsOf(kind: SidecarTask['kind']): TaskCounts {
    const tasks = computed(() => allTasks.value.filter((task) => task.kind === kind))
    const active = computed(() => tasks.value.filter(isTaskActive).length)
    const queued = computed(() => tasks.value.filter(isTaskQueued).length)
    const legacy = computed(() => singleRun.value?.kind === kind && active.value + queued.value === 1)
    return reactive({ kind, active, queued, legacy })
  }

  const apply = countsOf('apply')
  const networking = countsOf('networking')
  const active = computed(() => apply.active + networking.active)
  const queued = computed(() => apply.queued + networking.queued)
  const attention = computed(() => allTasks.value.filter(taskNeedsAttention).length)

  return { apply, networking, active, queued, attention }
}
