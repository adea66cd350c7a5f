import { computed, readonly, ref, watch } from 'vue'
import { ownProvider } from '@shared/lib/modelPicker'
import { modelsQuery } from '@shared/lib/serverQueries'
import { sessionEpoch } from '@shared/lib/serverStateBus'
import { useLatest } from './useLatest'
import { useReconnect } from './useReconnect'

/**
 * The cached model catalogue, and whether the user's own AI provider writes in place of its models. Reads the catalogue
 * at once, again each time the cache is cleared, and after a failure when the connection is back.
 */
export function useModelCatalog(feature: () => string) {
  const latest = useLatest(sessionEpoch)
  const session = sessionEpoch.value
  const catalog = modelsQuery.data
  const reading = ref(false)
  /** The last attempt to read it has failed. */
  const failed = ref(false)

  async function read(again = true): Promise<void> {
    const isCurrent = latest.begin()
    reading.value = true
    const answer = await modelsQuery.ensure().catch(() => null)
    if (!isCurrent()) return
    // Another account became active meanwhile, and the cache didn't keep the answer.
    if (answer && !catalog.value && again) return read(false)
    reading.value = false
    failed.value = !catalog.value
  }
  void read()
  watch(catalog, (value) => {
    if (!value && sessionEpoch.value === session) void read()
  })
  useReconnect(() => {
    if (failed.value) void read()
  })

  return {
    catalog,
    /** The user's own provider, if it serves the feature. */
    provider: computed(() => ownProvider(catalog.value, feature())),
    /** Whether there is such a provider could not be found out. */
    isUncertain: computed(() =>
      catalog.value ? catalog.value.user_provider_unavailable === true : failed.value,
    ),
    reading: readonly(reading),
    retry: () => read(),
  }
}
