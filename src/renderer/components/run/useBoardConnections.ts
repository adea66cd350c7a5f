import { computed, reactive, ref, watch } from 'vue'
import { boardSignIn } from '@/lib/boardSignIn'
import { isSidecarHanging, type PlatformKey, type SidecarClient } from '@/lib/SidecarClient'
import { useRunStore } from '@/stores/run'
import { countChanges, SILENCE_MS } from '@shared/components/filters/useCompanyBlacklist'
import { useLoad } from '@shared/composables/useLoad'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { PLATFORM_OPTIONS } from './launchOptions'

/** The job boards on which the sidecar is signed in, and the blacklist of the web account. */
export function useBoardConnections() {
  const store = useRunStore()
  const toast = useToast()

  const check = useLoad(
    async () => {
      const client = await connect()
      // A sidecar that has just started may miss the first request.
      return client.health().catch((error: unknown) => {
        if (isSidecarHanging(error)) throw error
        return client.health()
      })
    },
    () => t('Не удалось проверить подключения площадок.'),
  )
  // The sidecar gets it from the service.
  const serverBlacklist = useLoad(
    async () => (await connect()).hhServerBlacklist(),
    () => 'no answer',
    { perHhAccount: true },
  )

  /** Companies have been excluded on another page, and the sidecar doesn't know them yet. */
  const excluding = ref(false)
  /** A start no longer waits for that, since the server says nothing. */
  const isServerSilent = ref(false)
  watch(
    countChanges,
    async (count, before, onCleanup) => {
      if (count > 0) {
        if (!before) isServerSilent.value = false
        excluding.value = true
        const silence = setTimeout(() => (isServerSilent.value = true), SILENCE_MS)
        onCleanup(() => clearTimeout(silence))
      } else if (before) {
        await serverBlacklist.refresh()
        excluding.value = countChanges() > 0
      }
    },
    { immediate: true },
  )

  async function connect(): Promise<SidecarClient> {
    const client = await store.init()
    if (!client) throw new Error('no sidecar')
    return client
  }

  const isPlatformConnected = (platform: PlatformKey) => check.data?.[`${platform}_session`] === 'saved'
  const someMissing = computed(() => PLATFORM_OPTIONS.some(({ value }) => !isPlatformConnected(value)))

  async function refreshPlatformSessions(): Promise<void> {
    void serverBlacklist.load()
    void store.refreshHhAccounts()
    await check.load()
    if (check.error) toast.error(check.error)
  }

  // A sign-in can end, or the sidecar come back, while the page is open.
  watch([() => boardSignIn.pending, () => store.connectionLost], ([signingIn, lost]) => {
    if (!signingIn && !lost) void check.refresh()
  })
  watch(
    () => check.data,
    () => {
      if (isPlatformConnected(store.form.platform)) return
      const first = PLATFORM_OPTIONS.find(({ value }) => isPlatformConnected(value))
      if (first) store.form.platform = first.value
    },
  )

  return reactive({
    loading: computed(() => check.loading),
    failed: computed(() => check.error !== ''),
    someMissing,
    serverBlacklist: computed(() => serverBlacklist.data ?? []),
    serverBlacklistLoading: computed(() => serverBlacklist.loading),
    serverBlacklistFailed: computed(() => serverBlacklist.error !== ''),
    excluding,
    awaitsExclusions: computed(() => excluding.value && !isServerSilent.value),
    isPlatformConnected,
    refreshPlatformSessions,
  })
}
