import { computed, reactive } from 'vue'
import { useResumeList } from '@shared/composables/useResumeList'
import { t } from '@shared/i18n'
import { resumeId } from '@shared/lib/resumeSelection'
import { resumesQuery } from '@shared/lib/serverQueries'

/** The resumes of the active HH account, and the one with which a run would apply. */
export function useLaunchResumes(selected: () => string | null) {
  const list = useResumeList({ read: readResumes, onDemand: true })
  const items = computed(() => list.data?.items ?? [])
  const blockReason = computed(() => list.data?.blockReason ?? null)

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
    list,
    items,
    chosen,
    loading: computed(() => list.loading),
    error: computed(() =>
      list.data?.problem && !blockReason.value
        ? t('Не удалось загрузить резюме. Повтори загрузку перед отправкой.')
        : '',
    ),
    /** Why HH takes no applications with these resumes. */
    blockReason,
    load: list.load,
    retry,
    reset: list.reset,
  })
}

export type LaunchResumes = ReturnType<typeof useLaunchResumes>

async function readResumes() {
  const answer = await resumesQuery.ensure()
  // The next attempt must not get the same answer from the cache.
  if (!answer.items?.length) resumesQuery.invalidate()
  return answer
}
