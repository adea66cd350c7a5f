import type { App } from 'vue'

/** How Vue names the place where an error arose: in words while developing, by a code when built for production. */
const SETUP_OR_RENDER = /(setup|render) function|#runtime-[01]$/

/** Whether an error left an empty place instead of a component; one in a click handler does not. */
export function isRenderBreakingError(info: string): boolean {
  return SETUP_OR_RENDER.test(info)
}

/**
 * Sends one failure of the interface to the server's error log, in the background.
 * `kind` is "chunk" (code that did not load), "render", "vue", "unhandledrejection" or "error".
 */
export function reportClientError(kind: string, error: unknown, info?: string): void {
  import('./clientErrorReports').then(
    ({ sendClientError }) => sendClientError(kind, error, info),
    () => {},
  )
}

/** Reports every error that nobody caught. Answers the function that stops it. */
export function installGlobalErrorHandling(app: App, win: Window = window): () => void {
  app.config.errorHandler = (error, _component, info) => {
    // This handler takes the place of Vue's own output.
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
