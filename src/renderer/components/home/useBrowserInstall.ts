/*
 * Starts a browser download through the sidecar and polls its status until it ends, passing the
 * outcome to the page's health data and to toasts. A download can enter by the user's request or
 * by a health answer that says 'installing'; both paths meet in one poll. The pending flag covers
 * the request and the poll together, which keeps a second start out.
 */
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { carryOut } from '@/lib/sidecar/carryOut'
import type { BrowserInstallStatus } from '@/lib/SidecarClient'
import { useRunStore } from '@/stores/run'
import { useLatest } from '@shared/composables/useLatest'
import { useSerialPoll } from '@shared/composables/useSerialPoll'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import type { HomeStatus } from './useHomeStatus'

const INSTALL_POLL_MS = 800

/** Downloads the browser that runs use, or follows a download that is already in progress. */
export function useBrowserInstall(status: HomeStatus) {
  const store = useRunStore()
  const toast = useToast()
  const isMounted = useLatest().capture()

  const starting = ref(false)
  const installProgress = shallowRef<BrowserInstallStatus['progress']>(null)
  const poll = useSerialPoll(pollBrowser, { intervalMs: INSTALL_POLL_MS, errorThreshold: 1 })
  const installPending = computed(() => starting.value || poll.active.value)

  watch(
    () => status.health,
    (health) => {
      // Without the pending check, the 'installing' that `installBrowser` itself writes into the
      // health data would start the poll again.
      if (health?.chromium === 'installing' && !installPending.value) follow()
    },
  )

  function follow(): void {
    installProgress.value = null
    poll.start()
  }

  async function installBrowser(): Promise<void> {
    if (installPending.value) return
    starting.value = true
    try {
      const client = await store.init()
      if (!client || !isMounted()) return
      await carryOut(() => client.browserInstall(), hasBegun)
      if (!isMounted()) return
      // Polling starts before the health data changes: `starting` is false again by the time the
      // watcher runs, so the active poll has to keep `installPending` true.
      follow()
      status.setChromium('installing')
      toast.success(t('Скачиваем Chromium (~170 МБ)…'))
    } catch {
      if (isMounted()) toast.error(t('Не удалось запустить установку браузера.'))
    } finally {
      starting.value = false
    }
  }

  /** Also true when the download has already ended. */
  async function hasBegun(): Promise<boolean> {
    const client = await store.init()
    if (!client) throw new Error('no sidecar')
    const { state } = await client.browserStatus()
    return state === 'running' || state === 'done'
  }

  async function pollBrowser(signal: AbortSignal): Promise<boolean> {
    const client = await store.init()
    if (!client || signal.aborted) return true
    const { state, progress, chromium } = await client.browserStatus()
    if (signal.aborted) return true
    // An answer without progress leaves the last known figures in place.
    if (progress) installProgress.value = progress
    if (state === 'running') return false
    // Reached for each state but 'running', so a failed download also replaces the 'installing' in
    // the health data.
    status.setChromium(chromium)
    if (state === 'done') toast.success(t('Chromium установлен — можно запускать отклики.'))
    if (state === 'error')
      toast.error(t('Установка браузера не удалась. Проверь интернет и попробуй ещё раз.'))
    return true
  }

  return reactive({ installPending, installProgress, installBrowser })
}
