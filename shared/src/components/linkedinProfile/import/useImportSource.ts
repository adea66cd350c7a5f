import { computed } from 'vue'
import { useRoute } from 'vue-router'

/** From what the profile is written: a saved draft of the resume builder, if the address names one, or the resume. */
export function useImportSource() {
  const route = useRoute()
  const query = computed(() => route.query.builder_run)
  const fromBuilder = computed(() => query.value !== undefined)
  /** Null also when the address holds no usable id. */
  const builderRunId = computed(() => {
    if (typeof query.value !== 'string' || !/^[1-9]\d*$/.test(query.value)) return null
    const id = Number(query.value)
    return Number.isSafeInteger(id) ? id : null
  })
  const builderLink = computed(() => ({
    path: '/resume-builder',
    query: {
      target: 'linkedin',
      ...(builderRunId.value === null ? {} : { run: String(builderRunId.value) }),
    },
  }))
  return { query, fromBuilder, builderRunId, builderLink }
}

export type ImportSource = ReturnType<typeof useImportSource>
