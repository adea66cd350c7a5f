import { computed, reactive } from 'vue'
import type { PlatformKey, SidecarClient, SidecarHealth } from '@/lib/SidecarClient'
import { useRunStore } from '@/stores/run'
import { useLoad } from '@shared/composables/useLoad'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { PLATFORM_OPTIONS } from './launchOptions'
import type { useHhAccountSettings } from './useHhAccountSettings'

/** The job boards on which the sidecar is signed in, the HH accounts, and the blacklist of the web account. */
export function useBoardConnections(accounts: ReturnType<typeof useHhAccountSettings>) {
  const store = useRunStore()
  const toast = useToast()

  const connected = reactive<Record<PlatformKey, boolean>>({ hh: false, linkedin: false, avito: false })
  const check = useLoad(askSidecar, () => t('Не удалось проверить подключения площадок.'), { onAnswer: show })

  const isPlatformConnected = (platform: PlatformKey) => connected[platform]
  const someMissing = computed(() => Object.values(connected).includes(false))

  async function askSidecar() {
    const client = await store.init()
    if (!client) throw new Error('no sidecar')
    const [health, hhAccounts, blacklist] = await Promise.all([
      healthWithRetry(client),
      client.hhAccounts().catch(() => []),
      client.hhServerBlacklist().catch(() => null),
    ])
    return { health, hhAccounts, blacklist }
  }

  async function refreshPlatformSessions(): Promise<void> {
    await check.load()
    if (check.error) toast.error(check.error)
  }

  function show({ health, hhAccounts }: Awaited<ReturnType<typeof askSidecar>>): void {
    for (const { value } of PLATFORM_OPTIONS) connected[value] = health[`${value}_session`] === 'saved'
    accounts.showAccounts(hhAccounts)
    if (connected[store.form.platform]) return
    const first = PLATFORM_OPTIONS.find(({ value }) => connected[value])
    if (first) store.form.platform = first.value
  }

  return reactive({
    loading: computed(() => check.loading),
    failed: computed(() => check.error !== ''),
    someMissing,
    serverBlacklist: computed(() => check.data?.blacklist ?? []),
    serverBlacklistFailed: computed(() => check.error !== '' || check.data?.blacklist === null),
    isPlatformConnected,
    refreshPlatformSessions,
  })
}

/** Tries twice, because a sidecar that has just started may miss the first request. */
async function healthWithRetry(client: SidecarClient): Promise<SidecarHealth> {
  return client.health().catch(() => client.health())
}
