/*
 * Runs one timer per installation: the start of a navigation sets it, its end or failure cancels
 * it, and when it fires the loading screen is added to the page. Holds are counted for the whole
 * module, so a dialog needs no access to the router to keep the screen away. While the count is
 * above zero, the timer sets itself again instead of showing anything.
 */
import './routeNavigationIndicator.css'
import type { Router } from 'vue-router'
import { t } from '@shared/i18n'

const INDICATOR_ID = 'yvo-route-navigation-indicator'
const DELAY_MS = 80

/**
 * A count and not a flag, because several dialogs may hold at once; the screen may return when the
 * last one releases.
 */
let holds = 0
const holdListeners = new Set<() => void>()

/** Hides the indicator while a navigation waits for a dialog. Returns the function that allows it again. */
export function holdRouteNavigationIndicator(): () => void {
  holds++
  for (const listener of holdListeners) listener()
  let released = false
  return () => {
    if (!released) holds--
    released = true
  }
}

/**
 * Covers the window with a loading screen when a navigation takes longer than a moment, usually because a page's code
 * is loading. Returns the function that uninstalls it.
 */
export function installRouteNavigationIndicator(
  router: Pick<Router, 'beforeEach' | 'afterEach' | 'onError'>,
  options: { document?: Document; delayMs?: number } = {},
): () => void {
  const page = options.document ?? document
  // Defined only while a show is pending: `show` and `hide` both reset it, and `onHold` relies on
  // that to avoid a second timer.
  let timer: ReturnType<typeof setTimeout> | undefined

  const removeShell = () => page.getElementById(INDICATOR_ID)?.remove()
  const schedule = () => {
    timer = setTimeout(show, options.delayMs ?? DELAY_MS)
  }
  const hide = () => {
    clearTimeout(timer)
    timer = undefined
    removeShell()
  }
  const show = () => {
    timer = undefined
    // Nothing announces a release, so a held indicator looks again after each delay. With 80 ms,
    // the screen appears at most about 80 ms after the last release.
    if (holds > 0) schedule()
    else if (!page.getElementById(INDICATOR_ID)) page.body.append(loadingShell(page))
  }
  const onHold = () => {
    // Without a screen there is nothing to remove, and a pending timer will find the hold by
    // itself.
    if (!page.getElementById(INDICATOR_ID)) return
    removeShell()
    if (timer === undefined) schedule()
  }

  holdListeners.add(onHold)
  const removeHooks = [
    router.beforeEach(() => {
      // A redirect can start another navigation before the first has ended; clearing first keeps a
      // single timer and starts the delay anew.
      hide()
      schedule()
    }),
    router.afterEach(hide),
    router.onError(hide),
  ]
  return () => {
    holdListeners.delete(onHold)
    for (const remove of removeHooks) remove()
    hide()
  }
}

function loadingShell(page: Document): HTMLElement {
  const block = (className: string, ...children: HTMLElement[]) => {
    const element = page.createElement('div')
    element.className = className
    element.append(...children)
    return element
  }
  const label = block('route-loading-label')
  label.textContent = t('Загрузка раздела…')
  const content = block(
    'route-loading-content',
    block('route-loading-title'),
    block('route-loading-kpis'),
    block('route-loading-card'),
    block('route-loading-card'),
  )
  const shell = block('route-loading-shell', label, content)
  shell.id = INDICATOR_ID
  shell.setAttribute('role', 'status')
  shell.setAttribute('aria-live', 'polite')
  return shell
}
