/*
 * Creates the window, attaches its handlers and then starts loading the page. Links to the outside
 * are opened through `shell.openExternal`, failures and hangs go to the renderer recovery, and
 * questions to the user share one translated message box. Callbacks that can run late look the
 * window up through `liveWindow`, since it may have been closed by then.
 */
import { pathToFileURL } from 'node:url'
import { errorText } from './errorText'
import { isAllowedExternalUrl, openExternalSafe, WEB_AND_MAIL } from './externalLinks'
import { liveWindow } from './liveWindow'
import { isOwnRendererUrl } from './ownRendererUrl'
import { createRendererRecovery } from './rendererRecovery'
import type { Shell, ShellWindow } from './shell/types'
import { type HostText, translate } from './translate'
import { confirmLeaveDespiteUnload, confirmReload, type ShowMessageBox } from './windowPrompts'

interface Options {
  shell: Pick<Shell, 'createWindow' | 'openExternal' | 'showMessageBox'>
  indexFile: string
  onClosed: (window: ShellWindow) => void
  /** Called when the user is asked whether to lose unsaved work. The promise resolves to true if they leave. */
  onUnsavedWork: (isLeaving: Promise<boolean>) => void
  /** Writes a line to the host's log. */
  log: (message: string) => void
}

/**
 * Creates the application's window and handles its events: links that leave it, unsaved work, crashes and failed
 * loads.
 */
export function createMainWindow({ shell, indexFile, onClosed, onUnsavedWork, log }: Options): ShellWindow {
  const window = shell.createWindow({ width: 1280, height: 840, title: 'Zelvora Desktop', indexFile })
  const indexUrl = pathToFileURL(indexFile).href
  const t = (text: HostText) => translate(text, window)
  // Translates the message, the detail and the button labels; the other fields of the question
  // pass through unchanged.
  const ask: ShowMessageBox = ({ message, detail, buttons, ...question }) =>
    shell.showMessageBox(
      { ...question, message: t(message), detail: t(detail), buttons: buttons.map(t) },
      liveWindow(window),
    )
  const open = (url: string) =>
    openExternalSafe(url, { allow: WEB_AND_MAIL, open: (safe) => shell.openExternal(safe) })

  window.on('closed', () => onClosed(window))
  window.on('ready-to-show', () => window.show())

  window.on('window-open', (url) => {
    open(url).catch((error: unknown) => console.warn('открытие окна заблокировано:', errorText(error)))
  })
  // The result decides whether the window itself navigates. It is true for the application's own
  // page alone; an allowed outside link is opened externally and still returns false.
  window.on('will-navigate', (url) => {
    if (isOwnRendererUrl(url, { indexUrl })) return true
    if (isAllowedExternalUrl(url, WEB_AND_MAIL)) {
      open(url).catch((error: unknown) => console.warn('навигация наружу не открылась:', errorText(error)))
    } else {
      console.warn('навигация окна заблокирована:', url)
    }
    return false
  })
  window.on('unload-refused', () => {
    // If the question can't be shown, the answer counts as staying, so unsaved work isn't dropped
    // without consent.
    const isLeaving = confirmLeaveDespiteUnload(ask).catch((error: unknown) => {
      log(`[window] вопрос не показан: ${errorText(error)}`)
      return false
    })
    // The caller and the window get the same promise, so both act on a single answer.
    onUnsavedWork(isLeaving)
    return isLeaving
  })

  const loadRenderer = () => {
    // `did-fail-load` reports the failure too, and its handler loads the page again.
    liveWindow(window)
      ?.load()
      .catch(() => undefined)
  }
  const recovery = createRendererRecovery({
    now: Date.now,
    // Does nothing once the window is gone, for example if it was closed while the user was being
    // asked.
    reload: () => liveWindow(window)?.reload(),
    loadFresh: loadRenderer,
    ask: (kind) => confirmReload(ask, kind),
    log,
  })
  window.on('render-process-gone', (details) => recovery.onRenderProcessGone(details))
  window.on('did-fail-load', (...failure) => recovery.onDidFailLoad(...failure))
  window.on('unresponsive', () => void recovery.onUnresponsive())

  // Comes after the handlers are attached, so that a failure of the first load already reaches the
  // recovery.
  loadRenderer()
  return window
}
