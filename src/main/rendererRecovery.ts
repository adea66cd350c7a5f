import { errorText } from './errorText'

/** A load that a newer one replaced. */
const LOAD_ABORTED = -3

export type RecoveryQuestion = 'crashed' | 'unresponsive'

interface RecoveryOptions {
  now: () => number
  reload: () => void
  /** Loads the index page afresh, for a page that never arrived. */
  loadFresh: () => void
  /** Asks the user; answers whether to reload. */
  ask: (kind: RecoveryQuestion) => Promise<boolean>
  log: (message: string) => void
  maxAutoReloads?: number
  windowMs?: number
}

/**
 * Brings a page back that crashed or failed to load. It reloads by itself a few times a minute and then asks, so
 * that a page which keeps crashing doesn't loop.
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

  async function isWanted(kind: RecoveryQuestion): Promise<boolean> {
    try {
      return await ask(kind)
    } catch (error) {
      log(`[renderer] вопрос не показан: ${errorText(error)}`)
      return false
    }
  }

  async function recover(action: () => void): Promise<boolean> {
    if (!mayReload() && !(await isWanted('crashed'))) return false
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
      if (await isWanted('unresponsive')) reload()
    },
  }
}
