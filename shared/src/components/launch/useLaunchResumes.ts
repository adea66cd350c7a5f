import { computed, reactive } from 'vue'
import type { JobBoardResume } from '@shared/api'
import { useLoad } from '@shared/composables/useLoad'
import { t } from '@shared/i18n'
import { resumeApplyBlockReason } from '@shared/lib/resumeGate'
import { resumeId } from '@shared/lib/resumeSelection'
import { resumesQuery } from '@shared/lib/serverQueries'

/** The resumes of the active HH account, and the one with which a run would apply. */
export function useLaunchResumes(selected: () => string | null) {
  const list = useLoad(
    readResumes,
    () => t('Не удалось загрузить резюме. Повтори загрузку перед отправкой.'),
    { onDemand: true },
  )
  const items = computed<JobBoardResume[]>(() => list.data?.items ?? [])

  const chosen = computed(() => {
    const url = selected()
    if (!url) return items.value.length === 1 ? items.value[0] : undefined
    return items.value.find((resume) => resumeId(resume.url) === resumeId(url))
  })

  function retry(): Promise<boolean> {
    resumesQuery.invalidate()
    return list.load()
  }

  return reactive({
    items,
    chosen,
    loading: computed(() => list.loading),
    error: computed(() => list.error),
    /** Why HH takes no applications with these resumes. */
    blockReason: computed(() => list.data?.blockReason ?? null),
    load: list.load,
    retry,
    reset: list.reset,
  })
}

export type LaunchResumes = ReturnType<typeof useLaunchResumes>

async function readResumes() {
  const answer = await resumesQuery.ensure()
  const items = (answer.ok && answer.items) || []
  const blockReason = resumeApplyBlockReason(answer)
  if (items.length || blockReason) return { items, blockReason }
  // The next attempt must not get the same answer from the cache.
  resumesQuery.invalidate()
  throw new Error()
}
