import type { App } from 'vue'

/** Vue's names for an error in `setup` or `render`: words in development, a code in production. */
const SETUP_OR_RENDER = /(setup|render) function|#runtime-[01]$/

/** Whether a component couldn't be drawn because of the error. An error in a click handler doesn't prevent that. */
export function isRenderBreakingError(info: string): boolean {
  return SETUP_OR_RENDER.test(info)
}

/**
 * Sends an error of the interface to the server's log, in the background.
 * `kind` is "chunk" (code that did not load), "render", "vue", "unhandledrejection" or "error".
 */
export function reportClientError(kind: string, error: unknown, info?: string): void {
  import('./clientErrorReports').then(
    ({ sendClientError }) => sendClientError(kind, error, info),
    () => {},
  )
}

/** Reports an error that was caught so that other work can go on. */
export function reportCaughtError(error: unknown): void {
  console.error(error)
  reportClientError('error', error)
}

/** Reports all uncaught errors. Returns the function that stops it. */
export function installGlobalErrorHandling(app: App, win: Window = window): () => void {
  app.config.errorHandler = (error, _component, info) => {
    // With a handler installed, Vue no longer logs the error itself.
    console.error(error)
    reportClientError(isRenderBreakingError(info) ? 'render' : 'vue', error, info)
  }
  const onRejection = (event: PromiseRejectionEvent) => reportClientError('unhandledrejection', event.reason)
  const onError = ({ error, message }: ErrorEvent) => {
    if (error || message) reportClientError('error', error ?? message)
  }
  win.addEventListener('unhandledrejection', onRejection)
  win.addEventListener('error', onError)
  return () => {
    app.config.errorHandler = undefined
    win.removeEventListener('unhandledrejection', onRejection)
    win.removeEventListener('error', onError)
  }
}
