import { computed, reactive, ref } from 'vue'
import type { PlatformKey, SidecarClient, SidecarHealth } from '@/lib/SidecarClient'
import { useRunStore } from '@/stores/run'
import { useLatest } from '@shared/composables/useLatest'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { PLATFORM_OPTIONS } from './launchOptions'
import type { useHhAccountSettings } from './useHhAccountSettings'

/** Which job boards the sidecar is signed in to, with the HH accounts and the blacklist of the web account. */
export function useBoardConnections(accounts: ReturnType<typeof useHhAccountSettings>) {
  const store = useRunStore()
  const toast = useToast()
  const latest = useLatest()

  const connected = reactive<Record<PlatformKey, boolean>>({ hh: false, linkedin: false, avito: false })
  const loading = ref(true)
  const failed = ref(false)
  const serverBlacklist = ref<string[]>([])
  const serverBlacklistFailed = ref(false)

  const isPlatformConnected = (platform: PlatformKey) => connected[platform]
  const someMissing = computed(() => Object.values(connected).includes(false))

  async function refreshPlatformSessions(): Promise<void> {
    const isCurrent = latest.begin()
    loading.value = true
    failed.value = serverBlacklistFailed.value = false
    try {
      const client = await store.init()
      if (!client) throw new Error('no sidecar')
      const [health, hhAccounts, blacklist] = await Promise.all([
        healthWithRetry(client),
        client.hhAccounts().catch(() => []),
        client.hhServerBlacklist().catch(() => null),
      ])
      if (!isCurrent()) return
      for (const { value } of PLATFORM_OPTIONS) connected[value] = health[`${value}_session`] === 'saved'
      serverBlacklist.value = blacklist ?? []
      serverBlacklistFailed.value = blacklist === null
      accounts.showAccounts(hhAccounts)
      if (!connected[store.form.platform]) {
        const first = PLATFORM_OPTIONS.find(({ value }) => connected[value])
        if (first) store.form.platform = first.value
      }
    } catch {
      if (!isCurrent()) return
      failed.value = serverBlacklistFailed.value = true
      toast.error(t('Не удалось проверить подключения площадок.'))
    } finally {
      if (isCurrent()) loading.value = false
    }
  }

  return reactive({
    loading,
    failed,
    someMissing,
    serverBlacklist,
    serverBlacklistFailed,
    isPlatformConnected,
    refreshPlatformSessions,
  })
}

/** A sidecar that has just started may miss the first question. */
async function healthWithRetry(client: SidecarClient): Promise<SidecarHealth> {
  return client.health().catch(() => client.health())
}
