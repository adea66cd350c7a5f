import { errorText } from './errorText'

/** The browser's code for a load that was replaced by a newer one. */
const LOAD_ABORTED = -3

export type RecoveryReason = 'crashed' | 'unresponsive'

interface RecoveryOptions {
  now: () => number
  reload: () => void
  /** Loads the index page from the start. For a page that failed to load. */
  loadFresh: () => void
  /** Asks the user whether to reload; resolves to true for yes. */
  ask: (reason: RecoveryReason) => Promise<boolean>
  log: (message: string) => void
  maxAutoReloads?: number
  windowMs?: number
}

/**
 * Reloads a page that crashed or failed to load. After `maxAutoReloads` within `windowMs` it asks the user first,
 * so a page that keeps crashing does not reload for ever.
 */
export function createRendererRecovery(options: RecoveryOptions) {
  const { now, reload, loadFresh, ask, log, maxAutoReloads = 3, windowMs = 60_000 } = options
  let autoReloads: number[] = []

  function mayReload(): boolean {
    const time = now()
    autoReloads = autoReloads.filter((earlier) => time - earlier < windowMs)
    if (autoReloads.length >= maxAutoReloads) return false
    autoReloads.push(time)
    return true
  }

  async function userAgrees(reason: RecoveryReason): Promise<boolean> {
    try {
      return await ask(reason)
    } catch (error) {
      log(`[renderer] вопрос не показан: ${errorText(error)}`)
      return false
    }
  }

  async function recover(action: () => void): Promise<boolean> {
    if (!mayReload() && !(await userAgrees('crashed'))) return false
    action()
    return true
  }

  return {
    /** Returns whether the page is reloaded. */
    async onRenderProcessGone({ reason, exitCode }: { reason: string; exitCode?: number }): Promise<boolean> {
      if (reason === 'clean-exit') return false
      log(`[renderer] процесс завершился: reason=${reason} exitCode=${exitCode ?? '?'}`)
      return recover(reload)
    },

    onDidFailLoad(code: number, description: string, url: string, isMainFrame: boolean): void {
      if (!isMainFrame || code === LOAD_ABORTED) return
      log(`[renderer] не загрузилась страница: ${code} ${description} ${url}`)
      void recover(loadFresh)
    },

    async onUnresponsive(): Promise<void> {
      log('[renderer] окно не отвечает')
      if (await userAgrees('unresponsive')) reload()
    },
  }
}
