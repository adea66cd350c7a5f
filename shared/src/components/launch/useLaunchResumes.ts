import { computed, reactive } from 'vue'
import { useResumeList } from '@shared/composables/useResumeList'
import { t } from '@shared/i18n'
import { resumeId } from '@shared/lib/resumeSelection'
import { resumesQuery } from '@shared/lib/serverQueries'

/** Loads the resumes of the active HH account, and knows which of them the next run will use. */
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
    /** Why HH accepts no applications from this account because of its resumes; null if it does. */
    blockReason,
    load: list.load,
    retry,
    reset: list.reset,
  })
}

export type LaunchResumes = ReturnType<typeof useLaunchResumes>

async function readResumes() {
  const answer = await resumesQuery.ensure()
  // Don't keep an empty list, so that the next attempt asks the server again.
  if (!answer.items?.length) resumesQuery.invalidate()
  return answer
}
